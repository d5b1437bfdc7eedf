/*
 * Converts polyglot fields for two targets and compares only their size properties, so that other
 * changes to a field can't fail a case.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget, polyglotTarget } from '../../config/builtInTargets.ts';
import { pick } from '../../model/objects.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { convertFieldType } from './convertTypes.ts';

const text = { type: 'string', childType: 'varchar' };

// A length of 9000 is above the example target's highest, so `hasMaxLength` replaces it. The 255
// isn't derived from it: the clob without a length gets that, too.
test.each([
  [{ ...text, length: 45 }, mongoDbTarget, { maxLength: 45 }],
  [{ ...text, length: 45, hasMaxLength: true }, mongoDbTarget, {}],
  [{ ...text, maxLength: 1000 }, exampleTarget, { length: 1000 }],
  [{ ...text, length: 9000 }, exampleTarget, { length: 255, hasMaxLength: true }],
  [{ type: 'blob', mode: 'clob' }, exampleTarget, { length: 255, hasMaxLength: true }],
  [{ type: 'binary', length: 16 }, mongoDbTarget, {}],
])('%#. the size of a polyglot field is said as the target says it', (values, to, sizes) => {
  const converted = convertFieldType({ from: polyglotTarget, to }, { id: 'a', ...values });
  expect(pick(converted, ['length', 'maxLength', 'hasMaxLength'])).toEqual(sizes);
});
