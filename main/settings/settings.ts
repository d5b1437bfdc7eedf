import { statSync, unwatchFile, watchFile } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import { ownValue } from '../../model/objects.ts';
import { changeSettingsFile, readSettingsFile, settingsFileIn, type SettingsContent } from './settingsFile.ts';

/** Data that is kept between runs and belongs to no model. All instances of the application share it. */
export interface Settings {
  /** The folder, which also contains other files that are kept between runs. */
  readonly folder: string;
  /** Returns all current settings. Secrets aren't included, so the result can be sent to a window. */
  getAll(): Readonly<Record<string, unknown>>;
  get(key: string): unknown;
  /** Resolves when the value is safe on disk. `undefined` removes the setting. */
  set(key: string, value: unknown): Promise<void>;
  getSecret(key: string): unknown;
  setSecret(key: string, value: unknown): Promise<void>;
  /** Changes the current value, so that entries which another instance has added to a list are kept. */
  changeSecret(key: string, change: (value: unknown) => unknown): Promise<void>;
  /** Resolves when no change is being written: ending the process during one would leave the file locked. */
  whenWritten(): Promise<void>;
  /** Calls the listener for every setting that this or another instance changes. Returns a function that ends that. */
  onChange(listener: (key: string, value: unknown) => void): () => void;
}

const settingsFolder = (environment: NodeJS.ProcessEnv = process.env): string => {
  switch (process.platform) {
    case 'win32':
      return join(environment['APPDATA'] ?? join(homedir(), 'AppData/Roaming'), 'QuorvelanStudio');
    case 'darwin':
      return join(homedir(), 'Library/Application Support/QuorvelanStudio');
    default:
      return join(environment['XDG_CONFIG_HOME'] || join(homedir(), '.config'), 'quorvelan-studio');
  }
};

export const openSettings = (folder = settingsFolder()): Settings => {
  const read = createFreshReader(folder);
  const changes = createChangeNews({ file: settingsFileIn(folder), getAll: () => read().settings });
  // Changes in this instance run one after another, instead of waiting for their own lock of the file.
  let lastChange: Promise<void> = Promise.resolve();
  const change = (part: keyof SettingsContent, key: string, toValue: (value: unknown) => unknown): Promise<void> => {
    const changed = lastChange.then(async () => {
      await changeSettingsFile(folder, (content) => ({
        ...content,
        [part]: { ...content[part], [key]: toValue(ownValue(content[part], key)) },
      }));
      changes.report();
    });
    lastChange = changed.catch(() => {});
    return changed;
  };

  return {
    folder,
    getAll: () => read().settings,
    get: (key) => ownValue(read().settings, key),
    set: (key, value) => change('settings', key, () => value),
    getSecret: (key) => ownValue(read().secrets, key),
    setSecret: (key, value) => change('secrets', key, () => value),
    changeSecret: (key, toValue) => change('secrets', key, toValue),
    whenWritten: () => lastChange,
    onChange: changes.listen,
  };
};

type Values = SettingsContent['settings'];
type ChangeListener = (key: string, value: unknown) => void;

/** Checks the file once a second while there are listeners: unlike events, this works on every disk. */
const createChangeNews = ({ file, getAll }: { readonly file: string; readonly getAll: () => Values }) => {
  const listeners = new Set<ChangeListener>();
  let known: Values = {};
  const reportChanges = () => {
    const before = known;
    known = getAll();
    if (known === before) return;
    const keys = Object.keys({ ...before, ...known });
    const changedKeys = keys.filter((key) => !isDeepStrictEqual(before[key], known[key]));
    for (const key of changedKeys) for (const listener of listeners) listener(key, known[key]);
  };

  const listen = (listener: ChangeListener) => {
    if (listeners.size === 0) {
      known = getAll();
      watchFile(file, { interval: 1000, persistent: false }, reportChanges);
    }
    listeners.add(listener);
    return () => {
      listeners.delete(listener);
      if (listeners.size === 0) unwatchFile(file, reportChanges);
    };
  };
  return { report: reportChanges, listen };
};

/** Reads the file again only when it has changed. */
const createFreshReader = (folder: string) => {
  let lastSeen: string | undefined = 'nothing yet';
  let content: SettingsContent = { settings: {}, secrets: {} };
  return (): SettingsContent => {
    const seen = describeState(settingsFileIn(folder));
    if (seen !== lastSeen) content = readSettingsFile(folder);
    lastSeen = seen;
    return content;
  };
};

/**
 * Returns undefined also for a folder without permission, for example if root has created it. The window then opens
 * without settings.
 */
const describeState = (path: string): string | undefined => {
  try {
    const file = statSync(path, { bigint: true, throwIfNoEntry: false });
    return file && `${file.ino} ${file.mtimeNs} ${file.size}`;
  } catch {
    return undefined;
  }
};
