/*
 * Replaces one reference by the content of its definition where that definition is made of 30
 * references to itself. Expanding without a stop would multiply the fields by 30 at each level.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import type { Field } from '../../model/field.ts';
import { polyglotShop } from '../../testing/polyglotShop.ts';
import { replaceReferencesInSlices } from './referenceUse.ts';

test('a definition that contains itself many times ends in fields without content', () => {
  const refIdPath = [polyglotShop.id, 'block', 'part'];
  const uses = Array.from({ length: 30 }, (_, index): Field => {
    return { id: `use${index}`, type: 'reference', refType: 'model', ref: 'part', refIdPath };
  });
  const model = {
    ...polyglotShop,
    definitions: { id: 'block', properties: [{ id: 'part', type: 'document', properties: uses }] },
  };

  const replaced = atOnce(
    replaceReferencesInSlices({ target, model }, [[...refIdPath, 'use0']], ({ ref }) => ref === 'part'),
  );
  const [first, ...others] = replaced.definitions?.properties?.[0]?.properties ?? [];
  // The opened use shows the 30 fields of the definition once, and these end as documents with an
  // empty list. The other 29 uses, whose paths weren't passed, stay references.
  expect(first?.properties?.map(({ type, properties }) => ({ type, properties }))).toEqual(
    uses.map(() => ({ type: 'document', properties: [] })),
  );
  expect(others).toEqual(uses.slice(1));
});
