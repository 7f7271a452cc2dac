#!/usr/bin/python3
"""goodtimes.py EVENTS OUTPUT TIMES ...: copies the events of good times

TIMES are files of good times, or tables in them, as in events.evt[GTI]. What lies in all of them,
and in the good times that EVENTS has itself, is good. plovark does the work."""
import pathlib
import subprocess
import sys

if len(sys.argv) < 4:
    sys.exit(__doc__)
events, output, *times = sys.argv[1:]
filters = '\n'.join(f'filter time file {{timefile={name}}}' for name in times)
script = f'''goodtimes
read event ./ {{eventfile={events}}} yes
{filters}
extract events
save events {{outfile=!{output}}} no
quit no
'''
result = subprocess.run(['plovark', '@/dev/stdin'], input=script, text=True)
pathlib.Path('plov_timefile.asc').unlink(missing_ok=True)  # the times, which OUTPUT has too
sys.exit(result.returncode)
