/*
 * Checks that `toYaml` quotes or escapes texts that some YAML readers would misread or refuse.
 */
import { expect, test } from 'vitest';
import { toYaml } from './texts.ts';

test('YAML is written so that older readers take texts for texts', async () => {
  expect(await toYaml({ equals: '=', no: 'no', lines: 'a\u2028b\ufeff', tab: 'a\tb' })).toBe(
    'equals: "="\n"no": "no"\nlines: "a\\u2028b\\ufeff"\ntab: "a\\tb"\n',
  );
});
