/*
 * Checks how a filled form becomes a request, with one row for each case. The base form has every
 * switch on and a dialect chosen, so a setting that the kind doesn't offer would show up in the
 * result if it weren't left out.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import { getEmptyForm, toRequest, type ImportForm } from './importForm.ts';
import type { KindName } from './importKinds.ts';

/** All that a person can choose, whether it has a meaning or not. */
const filled: ImportForm = {
  ...getEmptyForm(mongoDbTarget),
  paths: ['a.json', 'b.YAML'],
  dialect: 'mysql',
  container: ' sales ',
  normalization: true,
  ndjson: true,
  combine: true,
  distribution: true,
  steps: ['convert'],
};
const json = { path: 'a.json', format: 'json' };
/**
 * The capitals in the second path check that the ending is matched in any case.
 */
const files = [json, { path: 'b.YAML', format: 'yaml' }];
/**
 * The form has spaces around the name, and the request must not.
 */
const intoContainer = { container: 'sales', steps: ['convert'] };

test.each<[string, KindName, Partial<ImportForm>, object]>([
  [
    'documents',
    'jsonDocument',
    { enablesLineage: true },
    {
      ...intoContainer,
      files,
      options: { destination: 'entity', normalization: true, ndjson: true, combine: true },
      isLineageEnabled: true,
    },
  ],
  [
    'one document, which is combined with nothing',
    'jsonDocument',
    { paths: ['a.json'] },
    { ...intoContainer, files: [json], options: { destination: 'entity', normalization: true, ndjson: true } },
  ],
  [
    'definitions, which have no container and are never normalized',
    'jsonSchema',
    { destination: 'model_definition' },
    { files, options: { destination: 'model_definition', isSchema: true } },
  ],
  [
    'a script',
    'ddl',
    { paths: ['a.sql'], container: ' ', origins: { 'a.sql': 'shop/a.sql' } },
    {
      files: [{ path: 'a.sql', format: 'ddl', origin: 'shop/a.sql' }],
      options: { destination: 'entity', dialect: 'mysql' },
      container: undefined,
      steps: ['convert'],
    },
  ],
])('an import asks for what its kind offers and no more: %s', (_, kind, changes, expected) => {
  // toEqual treats a missing key like one that is undefined, so the blank container of the script
  // row passes either way. A surplus key with a value, such as distribution, fails.
  expect(toRequest(kind, { ...filled, ...changes })).toEqual(expected);
});
