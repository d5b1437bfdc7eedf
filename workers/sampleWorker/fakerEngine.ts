import { existsSync, readFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { dirname, join, sep } from 'node:path';
import { fileURLToPath } from 'node:url';
import { EvalFlags, MAX_STACK_SIZE, QuickJS } from 'quickjs-wasi';
import type { FakeRequest, FakeValue } from '../../common/channels/samples.ts';
import { runWithin } from './runWithin.ts';

/**
 * Evaluates the fake-data functions of a model. They are code from elsewhere, so they run in an interpreter with the
 * library and nothing else: no Node.js, no files, no network, and one second for each.
 */
export const evaluateFakes = async ({
  fakerLocalization,
  fakerFunctions,
}: FakeRequest): Promise<readonly FakeValue[]> => {
  const locale = findLocale(fakerLocalization);
  // Functions that have failed, since each attempt with an endless one would take a second.
  const failures = new Map<string, FakeValue>();
  const answers: FakeValue[] = [];
  const spent = { stopped: 0, letters: 0 };
  // An array calls the function of its items once for each entry, so a limit for each function isn't enough.
  const deadline = performance.now() + timeOfAll;
  const isSpent = () => spent.stopped >= mostStopped || spent.letters > lettersOfAll || performance.now() > deadline;

  for (const code of fakerFunctions) {
    const known = failures.get(code) ?? (isSpent() ? notTried : undefined);
    const answer: FakeValue = known ?? (await getEngine(locale))(code);
    answers.push(answer);
    spent.letters += answer.value?.length ?? 0;
    if (answer.error !== undefined) failures.set(code, answer);
    if (known || (answer !== tooSlow && answer.error !== 'out of memory')) continue;
    // The function may have filled the memory, or may have been stopped in the middle of the interpreter's own work.
    current = undefined;
    spent.stopped += 1;
  }
  return answers;
};

const timeLimit = 1000;
const memoryLimit = 128 * 1024 * 1024;
const longestValue = 1_000_000;
const longestMessage = 1000;
const mostStopped = 3;
const timeOfAll = 15_000;
const lettersOfAll = 5_000_000;

const tooSlow = { error: 'It took longer than a second, and was stopped.' };
const notTried = { error: 'It was not run, because other functions before it took too much time or room.' };

const libraryFolder = dirname(fileURLToPath(import.meta.resolve('@faker-js/faker')));
const localeFile = (locale: string): string => join(libraryFolder, 'locale', `${locale}.js`);

const findLocale = (wanted = ''): string => (/^\w+$/.test(wanted) && existsSync(localeFile(wanted)) ? wanted : 'en');

type Evaluate = (code: string) => FakeValue;

let current: { readonly locale: string; readonly engine: Promise<Evaluate> } | undefined;

const getEngine = (locale: string): Promise<Evaluate> => {
  if (current?.locale !== locale) current = { locale, engine: startEngine(locale) };

  return current.engine;
};

const startEngine = async (locale: string): Promise<Evaluate> => {
  let isLoading = true;
  const interpreter = await QuickJS.create({
    wasm: await readFile(fileURLToPath(import.meta.resolve('quickjs-wasi/quickjs.wasm'))),
    memoryLimit,
    maxStackSize: MAX_STACK_SIZE / 2,
    moduleLoader: {
      normalize: (base: string, name: string) => (name.startsWith('.') ? join(dirname(base), name) : name),
      load: (path: string) => {
        if (!isLoading || !path.startsWith(libraryFolder + sep)) throw new Error('Nothing can be imported here');
        return readFileSync(path, 'utf8');
      },
    },
  });
  const entry = `import { faker } from ${JSON.stringify(localeFile(locale))};\n${evaluator}`;
  using loading = interpreter.evalCode(entry, 'entry.js', EvalFlags.TYPE_MODULE);
  interpreter.executePendingJobs();
  const loaded = await interpreter.resolvePromise(loading);
  if (!('value' in loaded)) throw new Error(`The library of fake data can’t be loaded: ${loaded.error.toString()}`);
  const run = loaded.value.getProp('evaluate');
  isLoading = false;

  const evaluate: Evaluate = (code) => {
    try {
      using text = interpreter.newString(code);
      using answer = interpreter.callFunction(run, interpreter.undefined, text);
      const [value, warning] = ['value', 'warning'].map((key) =>
        answer.getProp(key).consume((each) => each.toString()),
      );
      if (value && value.length > longestValue) return { error: 'Its value is longer than a million letters.' };
      return { value, ...(warning && { warning: warning.slice(0, longestMessage) }) };
    } catch (error) {
      return { error: (error instanceof Error ? error.message : String(error)).slice(0, longestMessage) };
    }
  };
  // The interpreter doesn't check its time limit inside of built-in functions, some of which can run for years.
  return (code) => runWithin(timeLimit, () => evaluate(code)) ?? tooSlow;
};

/**
 * This code runs inside of the interpreter. A function may be an expression, statements that return a value, or a
 * function.
 */
const evaluator = String.raw`
  const { stringify } = JSON;
  const compiled = new Map();
  let warnings = [];
  globalThis.console = { warn: (...words) => warnings.push(words.join(' ')), log() {}, info() {}, error() {} };
  globalThis.TextEncoder = class {
    encode = (text) => Uint8Array.from(unescape(encodeURIComponent(text)), (letter) => letter.charCodeAt(0));
  };

  const compile = (code) => {
    try {
      return new Function('faker', 'return (' + code.replace(/[;\s]+$/, '') + '\n);');
    } catch {
      return new Function('faker', code);
    }
  };

  export const evaluate = (code) => {
    warnings = [];
    if (!compiled.has(code)) compiled.set(code, compile(code));
    const result = compiled.get(code)(faker);
    const plain = (_key, each) => (typeof each === 'bigint' ? Number(each) : each);
    // Indented as it will be shown: depth multiplies the length.
    const value = stringify(typeof result === 'function' ? result(faker) : result, plain, 4);
    if (value === undefined) throw new Error('It gives no value.');
    return { value, warning: warnings.join('\n') };
  };
`;
