// Prints "<passed> <failed>" from vitest's report; fails when no test ran.
import { readFileSync } from 'node:fs';

const [reportFile = '', exitStatus] = process.argv.slice(2);
const report = JSON.parse(readFileSync(reportFile, 'utf8'));
const brokenFiles = report.testResults.filter(
  /** @param {{ status: string, assertionResults: unknown[] }} file */
  (file) => file.status === 'failed' && file.assertionResults.length === 0,
).length;
const failed = report.numFailedTests + brokenFiles;
if (report.numPassedTests + failed === 0) process.exit(1);
// An error outside any test fails the run too.
console.log(report.numPassedTests, failed || (exitStatus === '0' ? 0 : 1));
