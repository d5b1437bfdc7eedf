/*
 * Passes malformed script settings through `readScriptConfig` and expects the unusable parts to
 * vanish while keys it has no check for survive.
 */
import { expect, test } from 'vitest';
import { readScriptConfig } from './scriptConfig.ts';

test('what has the wrong shape is left out; what is unknown stays', () => {
  const options = [null, { name: 'No keyword' }, { keyword: 'yaml', name: {}, fileExtensions: 'yml', own: 1 }];

  expect(readScriptConfig({ extension: 5, additionalOptions: {}, options, isApiSchema: true })).toEqual({
    options: [{ keyword: 'yaml', own: 1 }],
    isApiSchema: true,
  });
});
