#!/usr/bin/python3 -EsB
"""Copies the events that lie in the good times of all files, and in the events' own. plovark does
the work."""
import argparse
import pathlib
import re
import subprocess
import sys


def word(name):
    """A name as one word of a script, in which nothing else has a meaning."""
    # Behind a line break the next command would begin, also with a backslash.
    return re.sub(r'[^\w./-]', r'\\\g<0>', name).replace('\n', 'n')


parser = argparse.ArgumentParser(description=__doc__)
parser.add_argument('events')
parser.add_argument('output', help='is replaced if it is there')
parser.add_argument('times', nargs='+',
                    help='file of good times, or a table in one, as in events.evt[GTI]')
arguments = parser.parse_args()
filters = '\n'.join(f'filter time file timefile={word(name)}' for name in arguments.times)
script = f'''goodtimes
read event ./ eventfile={word(arguments.events)} yes
{filters}
extract events
save events outfile=!{word(arguments.output.removeprefix('!'))} no
quit no
'''
result = subprocess.run(['plovark', '@/dev/stdin'], input=script, text=True)
pathlib.Path('plov_timefile.asc').unlink(missing_ok=True)  # the times, which OUTPUT has too
sys.exit(result.returncode)
