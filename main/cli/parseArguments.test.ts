/*
 * Feeds command lines to the argument parser against one small set of descriptions. The first
 * table gives the options that come out, the second the message that each mistake throws.
 */
import { expect, test } from 'vitest';
import { parseArguments } from './parseArguments.ts';

/**
 * Only `targetModel` is required, so the other cases have to name it too, unless an earlier
 * mistake stops the parser first, as `--model a` does.
 */
const descriptions = {
  targetModel: { kind: 'text', description: '', isRequired: true },
  files: { kind: 'list', description: '' },
  logLevel: { kind: 'number', description: '' },
  normalize: { kind: 'flag', description: '' },
  format: { kind: 'text', description: '', choices: ['html', 'PDF'] },
  fieldOrder: { kind: 'word', description: '' },
  doc: { kind: 'path', description: '' },
} as const;

/**
 * Splitting at each space means that no value in the tables can contain one.
 */
const parse = (typed: string) => parseArguments(typed.split(' '), descriptions);

test.each([
  ['--TARGETMODEL=a=b.json', { targetModel: 'a=b.json' }],
  ['--targetmodel -a.json --loglevel 2', { targetModel: '-a.json', logLevel: 2 }],
  ['--files 1.json --targetModel a --files=2.json', { targetModel: 'a', files: ['1.json', '2.json'] }],
  ['--targetModel a --format pdf --fieldorder ALPHA', { targetModel: 'a', format: 'PDF', fieldOrder: 'alpha' }],
  ['--normalize --targetModel a', { targetModel: 'a', normalize: true }],
  ['--no-normalize --targetModel a', { targetModel: 'a', normalize: false }],
  ['--normalize false --targetModel a', { targetModel: 'a', normalize: false }],
])('%s', (typed, options) => {
  // The empty `words` proves that each argument was taken as an option or as its value, such as
  // the `2` after `--loglevel`.
  expect(parse(typed)).toEqual({ options, words: [] });
});

// `toThrow` with a string looks for a part of the message, so `not "-3"` is enough there.
test.each([
  ['--normalize', '--targetModel is missing: --targetModel=…'],
  ['--targetModel --normalize', '--targetModel needs a value: --targetModel=…'],
  ['--targetModel a --TargetModel b', 'Only one value is possible for the option targetModel'],
  ['--targetModel a --logLevel high', '--logLevel is a number from 0 on, not "high"'],
  ['--targetModel a --logLevel -3', 'not "-3"'],
  ['--targetModel a --normalize=maybe', '--normalize is either true or false, not "maybe"'],
  ['--targetModel a --no-files', 'There is no option --no-files. "help" shows those that there are.'],
  ['--targetModel a --format doc', '--format is one of html, PDF, not "doc"'],
  ['--targetModel a --files=', '--files needs a value: --files=…'],
  ['--targetModel a --doc ..', '--doc names a file, and ".." is a folder'],
  ['--targetModel a --doc=pages/', '--doc names a file, and "pages/" is a folder'],
  ['--model a', 'There is no option --model. "help" shows those that there are.'],
])('the mistake in %s is named', (typed, message) => {
  expect(() => parse(typed)).toThrow(message);
});
