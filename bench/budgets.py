"""Runs the benchmarks and holds their figures against the budgets. bench/run starts it in the project's root.

The table goes to standard output, and all the figures behind it to build/bench/*.json. A missed budget is no error;
a measurement that fails is one, unless it only lacks the field data.
"""

import json
import os
import platform
import re
import subprocess
import sys
import tempfile
import time
from pathlib import Path

NO_FIELD_DATA = "no field data"
# The figures vary by some kB with the allocator's caches and the fixture's list of commands to the receiver. A leak
# of the smallest block in each epoch would come to 800 kB.
MEMORY_NOISE_KB = 64


class NotMeasured(Exception):
    pass


def run_benchmark(name):
    """The results of one benchmark, from a process of its own so that it inherits no heap. Times are in ms."""
    file = Path("build/bench", name + ".json")
    command = ["build/bin/plotvista-bench", f"--benchmark_filter=^{name}(/|$)", f"--benchmark_out={file}"]
    # Repetitions are mixed, so that a slow spell of the machine does not fall on one case.
    command.append("--benchmark_enable_random_interleaving")
    run = subprocess.run(command, stdout=subprocess.PIPE, stderr=subprocess.STDOUT, text=True)
    if run.returncode != 0:
        print(run.stdout, file=sys.stderr)
        raise NotMeasured(f"ended with {run.returncode}")
    results = json.loads(file.read_text())["benchmarks"]
    for result in results:
        if result.get("error_occurred"):
            raise NotMeasured(result["error_message"])
    return results


# Each measurement gives (text, met) for each of its rows in BUDGETS.


def rtk_time():
    [result] = run_benchmark("RtkProgramAgainstRtklib")
    ratio = result["ratio"]
    return [(f"{ratio:.2f} x ({result['real_time']:.0f} ms against {result['rnx2rtkp_ms']:.0f} ms)", ratio <= 0.25)]


def rtk_allocations():
    [result] = run_benchmark("RtkEngine")
    return [(f"{result['allocations']:.0f} in {result['epochs']:.0f} epochs", result["allocations"] == 0)]


def map_redraw():
    medians = {1: {}, 100: {}}
    for result in run_benchmark("RedrawMonaco"):
        if result.get("aggregate_name") == "median":
            copies, level = re.search(r"copies:(\d+)/level:(\d+)", result["name"]).groups()
            medians[int(copies)][level] = result
    alone = medians[1]
    slowest, first = (max(result[figure] for result in alone.values()) for figure in ("cpu_time", "first_ms"))
    ratio = max(medians[100][level]["cpu_time"] / alone[level]["cpu_time"] for level in alone)
    return [
        (f"at most {slowest:.1f} ms (the first: {first:.1f} ms)", max(slowest, first) <= 16),
        (f"at most {ratio:.2f} x", ratio <= 1.5),
    ]


def start():
    [result] = run_benchmark("StartToFirstPage")
    seconds = result["real_time"] / 1000
    return [(f"{seconds:.2f} s (slowest {result['slowest_ms'] / 1000:.2f} s)", seconds <= 0.3)]


def navigating():
    [result] = run_benchmark("NavigateInRealTime")
    percent, megabytes = result["cpu_percent"], result["peak_resident_kB"] / 1000
    return [(f"{percent:.2f} % of one core", percent <= 2), (f"{megabytes:.0f} MB", megabytes <= 64)]


def growth():
    [result] = run_benchmark("NavigateForEightHours")
    heap, resident = (result[f"{kind}_kB_8h"] - result[f"{kind}_kB_1h"] for kind in ("heap", "resident"))
    return [(f"heap {heap:+.0f} kB, resident {resident:+.0f} kB", max(heap, resident) <= MEMORY_NOISE_KB)]


def job():
    [result] = run_benchmark("OpenJobOf1000Features")
    return [(f"{result['real_time']:.1f} ms", result["real_time"] <= 50)]


def clean_test_run():
    field_data = Path(os.environ.get("PLOTVISTA_FIELD_DATA", "../shared/data")).resolve()
    environment = dict(os.environ, CCACHE_DISABLE="1", PLOTVISTA_FIELD_DATA=str(field_data))
    log = Path("build/bench/clean-test-run.log")
    with tempfile.TemporaryDirectory() as clone, log.open("w") as output:
        subprocess.run(["git", "clone", "--quiet", ".", clone], check=True)
        began = time.monotonic()
        run = subprocess.run(["./test"], cwd=clone, env=environment, stdout=output, stderr=subprocess.STDOUT)
        minutes = (time.monotonic() - began) / 60
    if run.returncode != 0:
        raise NotMeasured(f"failed, see {log}")
    tests = float(re.search(r"Total Test time \(real\) = +([\d.]+)", log.read_text())[1]) / 60
    note = "" if field_data.exists() else f" ({NO_FIELD_DATA})"
    return [(f"{minutes:.1f} min", minutes <= 10), (f"{tests:.1f} min{note}", tests <= 2)]


BUDGETS = {
    rtk_time: [("RTK over a recording, CPU time", "0.25 x rnx2rtkp")],
    rtk_allocations: [("its heap allocations once started", "none")],
    map_redraw: [("full map redraw, Monaco, any zoom", "16 ms"), ("with 100 times the data outside the view", "1.5 x")],
    start: [("start to first page", "0.3 s")],
    navigating: [("navigating with RTK at 1 Hz, CPU", "2 %"), ("its peak resident memory", "64 MB")],
    growth: [("its growth from simulated hour 1 to 8", f"none (within {MEMORY_NOISE_KB} kB)")],
    job: [("opening a job of 1000 features", "50 ms")],
    clean_test_run: [("./test from a clean checkout", "10 min on 8 cores"), ("of which the tests", "2 min")],
}


def describe_machine():
    model = re.search(r"model name\s*: (.*)", Path("/proc/cpuinfo").read_text())
    system = platform.freedesktop_os_release()["PRETTY_NAME"]
    cores = len(os.sched_getaffinity(0))
    processor = model[1] if model else platform.machine()
    return f"{processor}, {cores} cores, {system}; load at the start {os.getloadavg()[0]:.1f}"


def print_table(rows):
    widths = [max(map(len, column)) for column in zip(*rows)]
    for row in [rows[0], ["-" * width for width in widths], *rows[1:]]:
        print("|", " | ".join(cell.ljust(width) for cell, width in zip(row, widths)), "|")


def main():
    machine = describe_machine()
    failed = False
    rows = [("what", "measured", "budget", "met")]
    for measure, budgets in BUDGETS.items():
        if measure is clean_test_run and "--with-tests" not in sys.argv:
            cells = [("only with --with-tests", "")] * len(budgets)
        else:
            print(f"Measuring: {budgets[0][0]}", file=sys.stderr)
            try:
                cells = [(text, "yes" if met else "NO") for text, met in measure()]
            except NotMeasured as reason:
                cells = [(f"not measured: {reason}", "")] * len(budgets)
                failed |= str(reason) != NO_FIELD_DATA
        rows += [(what, text, budget, met) for (what, budget), (text, met) in zip(budgets, cells)]
    print_table(rows)
    print(f"\n{machine}")
    return 1 if failed else 0


if __name__ == "__main__":
    sys.exit(main())
