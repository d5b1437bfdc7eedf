/*
 * Runs `sampleEntities` on in-memory sources whose field names are dates, and checks the drafted
 * names and the warnings. The `sample` helper fills in a request and reduces the result to those
 * two. The cases cover who decides on joining keys, and which errors end a sample.
 */
import { expect, test } from 'vitest';
import { couchbaseTarget as target } from '../../config/builtInTargets.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import type { PartsRequest } from '../reading/reader.ts';
import { createRefusal, sampleEntities } from './sampleEntities.ts';

const visits = { '2024-01-01': 1, '2024-01-02': 2 };
const sources = ['pages', 'shops'].map((name) => ({ container: 'web', name, documents: () => [visits] }));

const sample = async (
  given: Partial<PartsRequest>,
  from: Parameters<typeof sampleEntities>[0]['sources'] = sources,
) => {
  const request = { target, model: getEmptyModel(target), earlier: [], options: {}, report: () => {}, ...given };
  // The default `ask` comes before the spread, so one in `given` replaces it.
  const { entities, warnings } = await sampleEntities({
    sources: from,
    request: { ask: async () => false, ...request },
    report: () => {},
  });
  return { names: entities.map(({ draft }) => draft.fields?.map(({ name }) => name)), warnings };
};

const asRead = Object.keys(visits);
/**
 * Both date keys become a single field, named by a regular expression.
 */
const pattern = [expect.stringMatching(/^\^/)];

// `choose` takes precedence over `ask` and returns source indexes as text: '1' converts only
// `shops`.
test.each<[string, Partial<PartsRequest>, readonly unknown[]]>([
  ['keeps keys that look like data after a no', { ask: async () => false }, [asRead, asRead]],
  ['joins them after a yes', { ask: async () => true }, [pattern, pattern]],
  ['joins them where a person has chosen that', { choose: async () => ['1'] }, [asRead, pattern]],
])('a sample %s', async (_, given, expected) => {
  expect((await sample(given)).names).toEqual(expected);
});

test('what a server refuses is left out and named, and other errors end the sample', async () => {
  const failing = (error: Error) => ({
    ...sources[0]!,
    name: 'secrets',
    // Throws on the call itself, which `inferShape`, being async, turns into a rejection.
    documents: () => {
      throw error;
    },
  });
  const refused = failing(createRefusal('not authorized', undefined));

  expect(await sample({}, [refused, ...sources])).toEqual({
    names: [asRead, asRead],
    warnings: [{ message: 'not authorized', skipped: 'entity', unreadName: 'secrets' }],
  });
  // With one refusal for one source nothing is left to draft, so the refusal is thrown.
  await expect(sample({}, [refused])).rejects.toThrow('not authorized');
  await expect(sample({}, [failing(new Error('connection lost')), ...sources])).rejects.toThrow('connection lost');
});
