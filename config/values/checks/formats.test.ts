/*
 * Holds breaksFormat to samples it must accept and near misses it must refuse, and keeps the
 * format options and the samples in step.
 */
import { expect, test } from 'vitest';
import { stringFormats } from '../../levels/fields/stringOptions.ts';
import { jsonSamples } from '../samples.ts';
import { breaksFormat } from './formats.ts';

test('every format that a string can have comes with a sample that has it', () => {
  const samples: Readonly<Record<string, string>> = jsonSamples.string.format;
  const formats = new Set(Object.values(stringFormats).flat());
  formats.delete('');

  expect([...formats].filter((format) => breaksFormat(format, samples[format]))).toEqual([]);
  // An absent sample is tested as empty text, which json-pointer for one accepts, so the names are
  // compared as well.
  expect(Object.keys(samples).toSorted()).toEqual([...formats].toSorted());
});

// The date-time value, for example, fails only because it has no offset.
test.each([
  ['date', '2016-13-01'],
  ['time', '25:00:00Z'],
  ['date-time', '2016-04-08T15:06:21'],
  ['duration', 'P'],
  ['duration', 'P1DT'],
  ['email', 'jane.doe'],
  ['hostname', '-a.example'],
  ['ipv4', '192.0.2.256'],
  ['ipv4', '192.0.2'],
  ['ipv6', '2001:db8'],
  ['ipv6', 'a]/path?['],
  ['uri', 'www.example.com'],
  ['uri-template', '/items/{id'],
  ['uuid', '3f2c9a52'],
  ['json-pointer', 'items'],
  ['json-pointer', '/a~2'],
  ['regex', '[a-z'],
])('%s: not %s', (format, value) => {
  expect(breaksFormat(format, value)).toBe(true);
});
