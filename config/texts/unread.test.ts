/*
 * Finds texts that nothing uses, by comparing the keys of all tables with the words of the source
 * code. The sources are read once, when the module loads. A key counts as read if it stands in the
 * code or in another text, if a template can make it, or if this holds for the key without its
 * provider's ending.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { builtInTargets } from '../builtInTargets.ts';
import { sharedTexts } from './shared.ts';

const root = join(import.meta.dirname, '../..');
const folders = ['common', 'config', 'modelling', 'diagrams', 'formats', 'compare', 'ui', 'workers', 'main'];

/**
 * The tables themselves are left out, since each key would otherwise count as read where it is
 * defined. Tests are no readers either.
 */
const files = folders
  .flatMap((folder) =>
    readdirSync(join(root, folder), { recursive: true, encoding: 'utf8' }).map((path) => join(folder, path)),
  )
  .filter((path) => /(?<!\.test)\.tsx?$/.test(path) && !/texts.(shared|dialogs|exchange|git|window|targets)\b/.test(path))
  .map((path) => readFileSync(join(root, path), 'utf8'));

test('every text has a reader', () => {
  const tables = [sharedTexts, ...[...builtInTargets, exampleTarget].map(({ enDbJson }) => enDbJson ?? {})];
  const texts = tables.flatMap((table) => Object.values<unknown>(table)).filter((text) => typeof text === 'string');
  const words = new Set([...files, ...texts].flatMap((text) => text.match(/\w+/g) ?? []));
  // `OVERVIEW___${id}_TITLE`: its ids are words of the code as well.
  const made = files.flatMap((code) => [...code.matchAll(/`([A-Z][A-Z_]+_)\$\{[^}`]*\}([A-Z_]*)`/g)]);
  // For OVERVIEW___MODELS_TITLE, the start "OVERVIEW___" and the end "_TITLE" leave "MODELS",
  // which must be a word too.
  const isMade = (key: string) =>
    made.some(
      ([, start = '', end = '']) =>
        key.startsWith(start) && key.endsWith(end) && words.has(key.slice(start.length, key.length - end.length)),
    );
  const isRead = (key: string) => words.has(key) || isMade(key);
  // wordingOfProvider cuts these endings off, so code asks for the shorter key.
  const withoutProvider = (key: string) => key.replace(/_(GITHUB|GITLAB|BITBUCKET|BITBUCKET_CLOUD|AZURE_DEVOPS)$/, '');

  const keys = new Set(tables.flatMap((table) => Object.keys(table)));
  expect([...keys].filter((key) => !isRead(key) && !isRead(withoutProvider(key)))).toEqual([]);
});
