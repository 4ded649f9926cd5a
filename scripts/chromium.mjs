import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';

const names = [
  'chromium-headless-shell',
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
];

/** Windows and macOS keep browsers outside the search path; these variables name the folders of Windows. */
const windowsFolders = ['ProgramFiles', 'ProgramFiles(x86)', 'LOCALAPPDATA'];
const windowsPrograms = ['Google/Chrome/Application/chrome.exe', 'Microsoft/Edge/Application/msedge.exe'];
const macPrograms = ['Google Chrome', 'Microsoft Edge', 'Chromium'].map(
  (name) => `/Applications/${name}.app/Contents/MacOS/${name}`,
);

/** The browser for the tests: the one named in CHROMIUM, else the first on the search path or in a usual place. */
export function chromiumPath() {
  if (process.env.CHROMIUM) return process.env.CHROMIUM;
  const folders = (process.env.PATH ?? '').split(delimiter);
  const installed = windowsFolders.flatMap((variable) => process.env[variable] ?? []);
  return [
    ...names.flatMap((name) => folders.map((folder) => join(folder, name))),
    ...windowsPrograms.flatMap((program) => installed.map((folder) => join(folder, program))),
    ...macPrograms,
  ].find((path) => existsSync(path));
}
