import { accessSync, constants } from 'node:fs';
import { homedir } from 'node:os';
import { delimiter, join } from 'node:path';

/** The folder for programs that were unpacked here because the person may not install any. */
export const ownPrograms = join(import.meta.dirname, '../../build/programs');

/** Finds an installed browser of the Chromium family. The setting in the environment has priority. */
export const findBrowser = (environment: NodeJS.ProcessEnv = process.env): string | undefined => {
  const chosen = environment['QUORVELAN_BROWSER'];
  return [...(chosen ? [chosen] : []), ...usualPlaces(environment)].find(isExecutable);
};

const usualPlaces = (environment: NodeJS.ProcessEnv): readonly string[] => {
  if (process.platform === 'darwin') {
    const names = ['Google Chrome', 'Chromium', 'Microsoft Edge'];
    // People who can't install programs for everybody have them in their own folder.
    return ['/Applications', join(homedir(), 'Applications')].flatMap((folder) =>
      names.map((name) => join(folder, `${name}.app/Contents/MacOS`, name)),
    );
  }
  if (process.platform === 'win32') {
    const folders = ['PROGRAMFILES', 'PROGRAMFILES(X86)', 'LOCALAPPDATA'].flatMap((name) => environment[name] ?? []);
    const programs = [
      'Google/Chrome/Application/chrome.exe',
      'Chromium/Application/chrome.exe',
      'Microsoft/Edge/Application/msedge.exe',
    ];
    return folders.flatMap((folder) => programs.map((program) => join(folder, program)));
  }
  const names = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge'];
  const folders = [...(environment['PATH'] ?? '').split(delimiter), ownPrograms];
  return folders.flatMap((folder) => names.map((name) => join(folder, name)));
};

const isExecutable = (path: string): boolean => {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
};
