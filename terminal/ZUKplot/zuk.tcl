# The plot widget: what its messages do, and how the canvas shows it.

namespace eval zukXPA {
    # The page as it was sent: its size and bounds, and the names of what stands on it, in order.
    variable size {800 600} bounds {0 0 1 1} items {}
    # What belongs to each curve and image, and the colours by name.
    variable curves [dict create] images [dict create] maps [dict create]
    variable selected "" isDrawing 0 pressed ""
    variable hasWindow [expr {[info commands canvas] ne ""}]
}

proc zukXPA::init {} {
    variable plots
    variable hasWindow
    # Anybody on this machine may send scripts, so they find nothing but the plot's own commands.
    set plots [interp create -safe]
    set own {graph create scope bounds add select curve wcs colormap}
    set others [interp eval $plots {info commands}]
    interp eval $plots {namespace delete ::tcl}
    # The commands of that namespace went with it.
    foreach name $others {catch {interp hide $plots $name}}
    foreach name $own {interp alias $plots $name {} zukXPA::do_$name}
    if {$hasWindow} {openCanvas}
    set name zuk
    if {[info exists ::env(ZUK_DISPLAY)] && $::env(ZUK_DISPLAY) ne ""} {set name $::env(ZUK_DISPLAY)}
    zukListen $name
}

proc zukXPA::openCanvas {} {
    variable size
    wm title . "Plots"
    canvas .plot -background white -highlightthickness 0 -width [lindex $size 0] \
        -height [lindex $size 1]
    pack .plot
    focus .plot
    bind .plot <Button> {set zukXPA::pressed [list %x %y %b]}
    # Nobody can answer any more.
    bind .plot <Destroy> {set zukXPA::pressed ""}
    bind .plot <Key> {if {[string length %A] == 1} {set zukXPA::pressed [list %x %y -[scan %A %%c]]}}
}

# Messages.

proc zukXPA::run {script} {
    variable plots
    interp eval $plots $script
    redrawSoon
    return
}

proc zukXPA::answer {request} {
    variable size
    switch -- $request {
        version {return 1.0}
        cursor {return [waitForCursor]}
        {graph -name default xdimdisp} {return [lindex $size 0]}
        {graph -name default ydimdisp} {return [lindex $size 1]}
    }
    error "There is no answer to \"$request\""
}

# The place in plot coordinates, and the button or the key's negative code; nothing without a window
# or when the user closes it.
proc zukXPA::waitForCursor {} {
    variable hasWindow
    variable pressed
    variable size
    variable bounds
    if {!$hasWindow} return
    draw
    vwait zukXPA::pressed
    if {$pressed eq ""} return
    lassign $pressed column row code
    lassign $size width height
    lassign $bounds x1 y1 x2 y2
    list [expr {$x1 + double($column) / $width * ($x2 - $x1)}] \
        [expr {$y2 - double($row) / $height * ($y2 - $y1)}] $code
}

# Commands of the scripts.

# No grid, ticks or labels are drawn, and the page's own size keeps the aspect.
proc zukXPA::do_graph {args} {}
proc zukXPA::do_scope {args} {}

proc zukXPA::do_create {kind name args} {
    variable curves
    variable images
    variable size
    switch -- $kind {
        graph {
            set pixels [lrange $args 2 3]
            if {[llength $pixels] != 2} {error "A graph needs its size"}
            foreach side $pixels {
                if {![string is integer -strict $side] || $side < 1 || $side > 10000} {
                    error "A graph can't have $side pixels"
                }
            }
            clear
            set size $pixels
        }
        curve {
            lassign $args x y
            dict set curves $name [dict create x $x y $y]
        }
        image {
            lassign $args data width height
            dict set images $name [dict create data $data size [list $width $height]]
        }
        default {error "There is no kind \"$kind\""}
    }
}

# A new page takes the place of the old one and its data.
proc zukXPA::clear {} {
    variable curves
    variable images
    dict for {name curve} $curves {
        zukForget [dict get $curve x]
        zukForget [dict get $curve y]
    }
    dict for {name image} $images {zukForget [dict get $image data]}
    variable items {}
    set curves [dict create]
    set images [dict create]
    variable maps [dict create]
}

proc zukXPA::do_bounds {x1 y1 x2 y2} {
    variable bounds [list $x1 $y1 $x2 $y2]
}

proc zukXPA::do_add {kind name} {
    variable items
    if {$kind ni {curve image}} {error "There is no kind \"$kind\""}
    lappend items [list $kind $name]
}

proc zukXPA::do_select {kind name} {
    variable selected $name
}

proc zukXPA::do_curve {args} {
    variable curves
    variable selected
    foreach {option value} $args {dict set curves $selected $option $value}
}

# The corner's plot coordinates, its place in pixels, and the steps for a column and a row.
proc zukXPA::do_wcs {name description} {
    variable images
    lassign $description corner reference steps
    dict set images $name place [concat $corner $steps]
}

proc zukXPA::do_colormap {action args} {
    variable images
    variable maps
    variable selected
    if {$action eq "add"} {
        dict set maps [lindex $args 0] [lrange $args 1 end]
    } elseif {[lrange $args 0 1] eq "scale linear"} {
        dict set images $selected lowest [lindex $args 2]
    } else {
        dict set images $selected map [lindex $args 0]
    }
}

# The canvas.

proc zukXPA::redrawSoon {} {
    variable hasWindow
    variable isDrawing
    if {!$hasWindow || $isDrawing} return
    set isDrawing 1
    after idle zukXPA::draw
}

proc zukXPA::draw {} {
    variable isDrawing 0
    variable items
    variable size
    .plot delete all
    foreach photo [image names] {if {[string match zukPhoto* $photo]} {image delete $photo}}
    .plot configure -width [lindex $size 0] -height [lindex $size 1]
    foreach item $items {
        lassign $item kind name
        # One that can't be drawn doesn't keep the others from it.
        if {[catch {draw_$kind $name} problem]} {puts stderr "ZUKplot: $problem"}
    }
    update idletasks
}

proc zukXPA::draw_curve {name} {
    variable curves
    variable bounds
    variable size
    set curve [dict get $curves $name]
    set colour [dict get $curve lColor]
    set points [list [dict get $curve x] [dict get $curve y] $bounds $size]
    if {[dict get $curve lDisp]} {
        foreach part [zukPath {*}$points] {
            if {[llength $part] < 4} continue
            .plot create line $part -fill $colour -width [dict get $curve lWidth] \
                -dash [string trim [dict get $curve lStyle]]
        }
    }
    if {[dict get $curve pDisp]} {
        foreach {x y} [zukDots {*}$points] {
            .plot create rectangle [expr {$x - 1}] [expr {$y - 1}] [expr {$x + 1}] \
                [expr {$y + 1}] -fill $colour -outline $colour
        }
    }
}

proc zukXPA::draw_image {name} {
    variable images
    variable maps
    variable bounds
    variable size
    set image [dict get $images $name]
    set photo [image create photo zukPhoto$name -width [lindex $size 0] -height [lindex $size 1]]
    zukPaint $photo [dict get $image data] [dict get $image size] [dict get $image place] \
        [dict get $image lowest] [dict get $maps [dict get $image map]] $bounds $size
    .plot create image 0 0 -anchor nw -image $photo
}
