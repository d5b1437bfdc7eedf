/*
 * Times writing a large model into a workbook and reading it back, once by commands and once in an
 * open window. Both ways work in a temporary folder of their own and write first, since the
 * reading needs that workbook. The window also reports its longest pause, which tells how long it
 * couldn't respond.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import { prepareModelContentForSave } from '../../formats/modelFile/writeModelFile.ts';
import { createLargeModel } from '../../testing/largeModel.ts';
import { openWindowOn } from '../../testing/openWindowOn.ts';
import { formatTime, type Measure } from './measure.ts';
import { timeCommand } from './timeCommand.ts';

/** 100,000 fields. */
const document = createLargeModel(2000, 50);

const measureCommands = (): string => {
  const home = mkdtempSync(join(tmpdir(), 'bench-'));
  writeFileSync(
    join(home, 'model.json'),
    prepareModelContentForSave({ document, target, applicationVersion: '6.3.0' }),
  );
  const written = timeCommand(home, ['forwengxlsx', '--model', 'model.json', '--path', 'model.xlsx']);
  // The first reading goes into the model that exists already, the second into a file that doesn't
  // exist yet.
  const [read, created] = ['model.json', 'new.json'].map((model) =>
    timeCommand(home, ['revengxlsx', '--file', 'model.xlsx', '--model', model]),
  );
  rmSync(home, { recursive: true });
  return `written ${written}; read ${read}; into a new model ${created}`;
};

/**
 * This runs in the page, so it may use only its parameters and what is global there.
 */
const timeInPage = async (work: 'write' | 'read', path: string) => {
  const { store, operations } = globalThis.measuring!;
  const ticks = [performance.now()];
  // The timer can't fire while the page is busy, so a long gap between two ticks is a pause: ticks
  // at 0, 4, 254 and 258 ms give 250.
  const timer = setInterval(() => ticks.push(performance.now()));
  if (work === 'write') {
    const ways = { fullPathTechnicalNames: false, resolvedDefinitions: false };
    await store.dispatch(operations.exportWorkbook({ path, options: {}, ...ways }));
  } else {
    // Not awaited yet, because the import goes on only once its dialog is answered below; waiting
    // here would never end.
    const reading = store.dispatch(operations.runImport({ files: [{ path, format: 'excel' }] }));
    while (store.getState().dialogs.length === 0) await new Promise(requestAnimationFrame);
    store.getState().dialogs[0]?.answer('proceed');
    await reading;
  }
  // The time runs on until the next frame, so work that holds this frame back is included.
  await new Promise(requestAnimationFrame);
  clearInterval(timer);
  // Without its first element the list is shifted by one, so the index points to the tick before.
  const pauses = ticks.slice(1).map((tick, index) => tick - ticks[index]!);
  return { whole: performance.now() - ticks[0]!, pause: Math.max(...pauses) };
};

const measureWindow = async (): Promise<string> => {
  const home = mkdtempSync(join(tmpdir(), 'bench-'));
  const { page, close } = await openWindowOn(document, target);
  // After opening a document, the window first draws and checks it.
  await new Promise((resolve) => setTimeout(resolve, 8000));
  const time = async (work: 'write' | 'read') => {
    const { whole, pause } = await page.evaluate(timeInPage, work, join(home, 'model.xlsx'));
    return `${formatTime(whole)}, longest pause ${formatTime(pause)}`;
  };
  // The parts of the text are evaluated from left to right, so the workbook is there when it is
  // read.
  const told = `written ${await time('write')}; read ${await time('read')}`;
  await close();
  rmSync(home, { recursive: true });
  return told;
};

export const measures: readonly Measure[] = [
  { name: '100,000 fields in a workbook, by command', run: async () => measureCommands() },
  { name: '100,000 fields in a workbook, in the window', run: measureWindow },
];
