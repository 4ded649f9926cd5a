/** Numbers the runs of one task, so that a slow old run cannot overwrite what a later one has delivered. */
export function createRunOrder() {
  let started = 0;
  let delivered = 0;
  return {
    start: () => (started += 1),
    isLatest: (run: number) => run === started,
    /** Whether the run's result still counts. */
    deliver(run: number): boolean {
      if (run < delivered) return false;
      delivered = run;
      return true;
    },
  };
}
