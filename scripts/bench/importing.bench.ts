/*
 * Times how a large SQL dump becomes a model, on the command line and in a real window. The
 * command line alternates with a program that does nothing but parse, so its time can be told as a
 * multiple of the parse. The window measures open a hidden application with fresh settings, create
 * an empty model by clicks, and run timeInPage inside the page for import, backup and second
 * import, in that order. Each measure works in a temporary folder of its own, which it removes at
 * the end.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { openSettings } from '../../main/settings/settings.ts';
import { mainWindowId, openApplication } from '../../main/window/openApplication.ts';
import { createPerson } from '../../testing/person.ts';
import { createDumpOfTables } from './largeDdl.ts';
import { formatTime, type Measure } from './measure.ts';
import { createParsingProgram } from './parseAlone.ts';

const root = join(import.meta.dirname, '../..');

const parseAlone = createParsingProgram('postgres', 'dump.sql');

const command = [join(root, 'main/start.js'), 'revengddl', '--target', 'MONGODB', '--database', 'postgres'];

/**
 * Returns the shortest times of several runs. The programs alternate, so that other load on the machine affects all of
 * them.
 */
const timePrograms = (home: string, programs: readonly ((run: number) => readonly string[])[]): readonly number[] => {
  // Keeps the order of the programs, by which the caller tells the results apart. Infinity gives
  // way to whatever the first run takes.
  const best = programs.map(() => Infinity);
  for (let run = 0; run < 5; run++) {
    for (const [index, getWords] of programs.entries()) {
      const start = performance.now();
      // Blocks until the program has ended, so two programs never overlap, and the start of the
      // process counts too. A failing program throws and ends the measure.
      execFileSync(process.execPath, getWords(run), { cwd: home, env: { ...process.env, HOME: home }, stdio: 'pipe' });
      best[index] = Math.min(best[index] ?? Infinity, performance.now() - start);
    }
  }
  return best;
};

/** Measures the time until the result is displayed. */
const timeInPage = async (work: 'import' | 'backup', path: string) => {
  // The driver sends the source of this function to the page, so it can use its parameters and the
  // page's globals, but nothing else from this module.
  const { store, operations } = globalThis.measuring!;
  const nextFrame = () => new Promise(requestAnimationFrame);
  const ticks = [performance.now()];
  const timer = setInterval(() => ticks.push(performance.now()));
  if (work === 'import') {
    const files = [{ path, format: 'ddl' as const }];
    await store.dispatch(operations.runImport({ files, options: { dialect: 'postgres' }, strategy: 'merge' }));
  } else {
    // A window writes its backup when it loses the focus.
    dispatchEvent(new Event('blur'));
    // Ends at once if there is a backup already, so this measures no more than the first one of a
    // window.
    while (!store.getState().openFile.backup) await nextFrame();
  }
  // A frame callback runs before its frame is painted. The second one therefore follows the
  // picture that shows the result.
  await nextFrame();
  await nextFrame();
  clearInterval(timer);
  // A blocked thread delays the timer. Ticks at 0, 4, 5 and 65 ms give gaps of 4, 1 and 60, so the
  // longest pause is 60 ms.
  const pauses = ticks.slice(1).map((tick, index) => tick - ticks[index]!);
  return { whole: performance.now() - ticks[0]!, pause: Math.max(...pauses) };
};

/** Imports a dump into a new model, backs that up and then merges the dump once more, in a real window. */
const measureWindow = async (tableCount: number): Promise<string> => {
  const home = mkdtempSync(join(tmpdir(), 'bench-'));
  const path = join(home, 'dump.sql');
  writeFileSync(path, createDumpOfTables(tableCount));
  const settings = openSettings(join(home, 'settings'));
  const application = await openApplication({ isHidden: true, isMeasured: true, settings, onClose: () => {} });
  const { driver } = (await application.windows.whenConnected(mainWindowId)).page!;
  await driver.setViewport({ width: 1600, height: 1000 });
  for (const name of ['New data model', 'MongoDB', 'Create']) await createPerson(driver).click(name);

  const time = async (work: 'import' | 'backup') => {
    const { whole, pause } = await driver.evaluate(timeInPage, work, path);
    return `${formatTime(whole)}, longest pause ${formatTime(pause)}`;
  };
  // The parts are awaited from left to right. The backup needs the imported model, and the last
  // import must meet the tables of the first.
  const told = `${await time('import')}; first backup ${await time('backup')}; merged again ${await time('import')}`;
  await application.close();
  rmSync(home, { recursive: true });
  return told;
};

export const measures: readonly Measure[] = [
  {
    name: 'revengddl of 800 tables, up to the saved and arranged model',
    run: async () => {
      const home = mkdtempSync(join(tmpdir(), 'bench-'));
      writeFileSync(join(home, 'dump.sql'), createDumpOfTables());
      const [whole = 0, parse = 0] = timePrograms(home, [
        (run) => [...command, '--file', 'dump.sql', '--model', `${run}.json`],
        () => ['--input-type=module', '-e', parseAlone],
      ]);
      rmSync(home, { recursive: true });
      return `${formatTime(whole)}, ${(whole / parse).toFixed(1)} times the parse alone (${formatTime(parse)})`;
    },
  },
  ...[800, 5000].map((count) => ({ name: `${count} tables in the window`, run: () => measureWindow(count) })),
];
