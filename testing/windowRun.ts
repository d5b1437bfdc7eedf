/*
 * Registers hooks that give each test a temporary folder, settings in it, and a window connected
 * to the main process code without a second process. Requests of the store go through host.main
 * and a pair of local ports to the handlers, which work with that folder. The exported variables
 * get new values before each test and on each further startWindow, so they have to be read inside
 * a test, not while a module loads.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, vi } from 'vitest';
import type {} from '../common/channels/instances.ts';
import type {} from '../common/channels/links.ts';
import { createLocalPorts } from '../common/messages/localPorts.ts';
import { createPeer, type Handlers, type Peer } from '../common/messages/peer.ts';
import { mongoDbTarget } from '../config/builtInTargets.ts';
import { prepareModelContentForSave } from '../formats/modelFile/writeModelFile.ts';
import { createMainProcess } from '../main/mainProcess.ts';
import { openSettings, type Settings } from '../main/settings/settings.ts';
import '../ui/app/features.ts';
import { shopLayout, shopModel } from './exampleShop.ts';
import type { Model } from '../model/model.ts';
import type { Host } from '../ui/host/host.ts';
import { modelPropertiesChanged } from '../ui/store/mainModel.ts';
import { createWindowStore, type WindowStore } from '../ui/store/store.ts';
import { saveProjectAs } from '../ui/lifecycle/saving/saveModel.ts';

// Gives each test of the importing file its own window, with real files and settings in a separate folder.
let folder: string;
export let settings: Settings;
export let main: Peer;
export let host: Host;
export let store: WindowStore;

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'lifecycle-'));
  mkdirSync(pathOf('models'));
  // The settings must be open before the window starts, as the main process receives them.
  settings = openSettings(pathOf('settings'));
  await startWindow();
});
afterEach(async () => {
  // Settings are written one after another, so all are written when this last one is.
  await settings.set('isDone', true);
  rmSync(folder, { recursive: true });
});

/** Starts a window without a page. A second one represents the next start of the application. */
export const startWindow = async (handlers: Partial<Handlers> = {}): Promise<void> => {
  const [ownPort, portOfWindow] = createLocalPorts();
  const real = createMainProcess({ settings, startOptions: { isHidden: true } });
  // Later entries win, so a test can replace a real handler or one of the three set here by
  // passing its own.
  main = createPeer(ownPort, async (channel) => ({
    ...(await real.handlers(channel)),
    'instances:ownFolder': () => pathOf('own'),
    'instances:isAnotherRunning': () => false,
    'window:close': () => main.close(),
    ...handlers,
  }));
  const peer = createPeer(portOfWindow);
  // The start data is requested from the main peer, so that peer has to exist before this point.
  host = {
    main: peer,
    start: await peer.request('window:start'),
    setTitle: vi.fn<Host['setTitle']>(),
    holdClosing: vi.fn<Host['holdClosing']>(),
    onAppearanceOfSystem: () => {},
    onActivation: () => {},
    onInput: () => {},
  };
  store = createWindowStore({ services: { host }, isChecked: true });
};

export const id = '11111111-2222-4333-8444-555555555555';
export const shop = { model: { ...shopModel, id, dbVendor: 'MongoDB' }, layout: shopLayout };
/** Returns the text of the shop's file, with other values. */
export const printShop = (modelName: string, others: Partial<Model> = {}): string =>
  prepareModelContentForSave({
    document: { ...shop, model: { ...shop.model, modelName, ...others } },
    target: mongoDbTarget,
    applicationVersion: '6.3.0',
  });
export const pathOf = (name: string): string => join(folder, name);
export const rename = (modelName: string) => store.dispatch(modelPropertiesChanged({ modelName }));
export const nameIn = (path: string): string => JSON.parse(readFileSync(path, 'utf8')).modelName;
/**
 * The folder for backups may not exist yet, which counts as none.
 */
export const countBackups = () =>
  existsSync(pathOf('own/backups'))
    ? readdirSync(pathOf('own/backups')).filter((name) => name.endsWith('.json')).length
    : 0;

/** Answers the current dialog, and returns its message. */
export const answer = async (given?: unknown): Promise<string> => {
  // Waits until exactly one dialog is open; none or a second one makes this fail in the end.
  await expect.poll(() => store.getState().dialogs, { interval: 5 }).toHaveLength(1);
  const [dialog] = store.getState().dialogs;
  dialog!.answer(given);
  const { title, message } = dialog!.request as Record<string, string>;
  // An absent or empty part is left out: the title Save and the message Done give "Save: Done",
  // the message alone just "Done".
  return [title, message].filter(Boolean).join(': ');
};

export const saveAs = async (name: string): Promise<boolean> => {
  // The save is not awaited yet, because it waits for the dialog that the next line answers.
  const saved = store.dispatch(saveProjectAs());
  await answer([pathOf(`models/${name}`)]);
  return saved;
};
