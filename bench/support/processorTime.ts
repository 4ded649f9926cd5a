/** In microseconds. Time on the clock would also count how long other programs keep this one waiting. */
export function processorTime(): number {
  const { user, system } = process.cpuUsage();
  return user + system;
}
