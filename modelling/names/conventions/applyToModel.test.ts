/*
 * Checks naming on an entity derived from a polyglot model, comparing the names that its fields
 * show with what the collection itself stores.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget as target } from '../../../config/builtInTargets.ts';
import { deriveOrUpdate } from '../../../testing/polyglotShop.ts';
import { changeField, getChildren, getParentPath, insertFields } from '../../edits/fieldTree.ts';
import { getEmptyModel } from '../../items/newEntities.ts';
import { applyConventionToModel } from './applyToModel.ts';
import { readNamingOptions } from './namingOptions.ts';

/**
 * The business name leads here, so `own note` must give `OWN_NOTE`.
 */
const convention = readNamingOptions({
  nameCoupling: 'businessToTechnical',
  businessToTechnicalConversion: { caseType: 'upperSnake' },
});

test('the fields of a derived entity are named, also those that were renamed or added here', async () => {
  const { model: derived } = deriveOrUpdate({ target, model: getEmptyModel(target) });
  const { id } = derived.collections!.find(({ collectionName }) => collectionName === 'orders')!;
  const parentPath = getParentPath(derived, [id]);
  const buyer = getChildren(derived, [id]).find(({ name }) => name === 'buyer')!;
  // Only `name` changes, so `PAYING_PARTY` can only come from the convention.
  const renamed = changeField(derived, [...parentPath, buyer.id], (field) => ({ ...field, name: 'paying party' }));
  // This field exists in the derived entity alone and starts without a code.
  const model = insertFields(renamed, { parentPath }, [{ id: 'own', name: 'own note', type: 'string' }]);

  const named = await applyConventionToModel({
    target,
    model,
    convention,
    applyTo: 'entire_model',
    // The pauses do nothing here, since naming only awaits them.
    breathe: async () => {},
  });
  // Other fields of the entity may have further codes, hence `arrayContaining`.
  expect(getChildren(named, [id]).map(({ code }) => code)).toEqual(
    expect.arrayContaining(['ORDER_ID', 'PAYING_PARTY', 'TAGS', 'OWN_NOTE']),
  );
  // Only so does a later rename in the polyglot model bring a new technical name.
  expect(JSON.stringify(named.collections)).not.toContain('ORDER_ID');
});
