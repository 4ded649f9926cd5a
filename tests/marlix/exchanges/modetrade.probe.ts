export { probeFixture } from './woofipro.probe.ts';
