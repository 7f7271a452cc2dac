read
filter
extract
save
shell
quit
