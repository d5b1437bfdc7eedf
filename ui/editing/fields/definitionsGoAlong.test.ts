/*
 * Puts a self-referring "company" through conversion, dragging and copying, and checks that its
 * structure survives to any depth tried. Each case starts a new store from one of two models: in
 * one the definition belongs to the entity "orders", in the other to the model. After the edit,
 * the entity that holds the field is written as a JSON schema, and nested data is validated
 * against that, so a reference that leads nowhere shows up as a wrong verdict on the data.
 */
import { expect, test } from 'vitest';
import { builtInRegistry } from '../../../config/registry/targetRegistry.ts';
import { mongoDbTarget as target } from '../../../config/builtInTargets.ts';
import { convertEntityToJsonSchema } from '../../../formats/jsonSchema/writeSchema.ts';
import type { Field } from '../../../model/field.ts';
import { emptyLayout } from '../../../model/layout.ts';
import type { Model } from '../../../model/model.ts';
import { getShownDefinition } from '../../../modelling/references/chains.ts';
import { updateAllDefinitionRefs } from '../../../modelling/references/updateAllDefinitionRefs.ts';
import { entity, field, modelOf } from '../../../testing/documentModels.ts';
import { findViolations } from '../../../workers/sampleWorker/findViolations.ts';
import type { WindowServices } from '../../store/services.ts';
import { createWindowStore, type Thunk } from '../../store/store.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import { copyToClipboard, pasteFromClipboard } from '../items/pasteItems.ts';
import { setSelectedObject } from '../selection/selectObjects.ts';
import { convertToDefinition } from './convertToDefinition.ts';
import { cutPasteDroppedFields } from './moveFields.ts';
import { copyPasteDroppedFields } from './pasteFields.ts';

const block = (id: string, ...properties: readonly Field[]) => ({ id, type: 'definitions', properties }) as const;

/** A company, which belongs to another company, and so on. Nothing else is allowed in it. */
const companyOf = (id: string, refType: 'internal' | 'model', refIdPath: readonly string[]): Field => {
  // The ids of both children begin with that of their company, so the field and the definition can
  // stand in one model without sharing ids.
  const parent = field(`${id} parent`, 'reference', { name: 'parent', refType, refIdPath, ref: 'company' });
  const name = field(`${id} name`, 'string', { name: 'name' });
  return field(id, 'document', { name: 'company', additionalProperties: false, properties: [name, parent] });
};
const internal = companyOf('company', 'internal', ['orders', 'own', 'company']);
/**
 * The field has the first level itself; its "parent" points to the definition in the entity's own
 * block, whose "parent" points to that definition again. All levels below the first thus depend on
 * the reference.
 */
const orders = entity('orders', [companyOf('ordering', 'internal', ['orders', 'own', 'company'])], {
  definitions: block('own', internal),
});
const shared = companyOf('company', 'model', ['model', 'definitions', 'company']);
const referring = entity('orders', [companyOf('ordering', 'model', ['model', 'definitions', 'company'])]);
const archive = entity('archive', [], { definitions: block('own of archive') });
const ofEntity = updateAllDefinitionRefs(modelOf([orders, archive], { definitions: block('definitions') }));
const ofModel = modelOf([referring, archive], { definitions: block('definitions', shared) });
/**
 * It has an "archive" as well, so the same path can be pasted into. Its block of definitions is
 * empty, so a definition found there afterwards came with the paste.
 */
const other = { ...modelOf([entity('archive', [])], { definitions: block('block') }), id: 'other' };

const copyInto =
  (item: { readonly category: 'field' | 'collection'; readonly path: readonly string[] }, times = 1): Thunk =>
  (dispatch) => {
    dispatch(setSelectedObject(item));
    dispatch(copyToClipboard);
    // The other model replaces the first between copying and pasting, so the paste can't look up
    // the definition in the open model any more.
    dispatch(modelReplaced({ model: other }));
    for (let time = 0; time < times; time += 1) {
      // Selected anew before each paste, so that a second one also goes into the entity and not to
      // whatever the first left selected.
      dispatch(setSelectedObject({ category: 'collection', path: ['archive'] }));
      dispatch(pasteFromClipboard());
    }
  };
const company = { category: 'field', path: ['orders', 'ordering'] } as const;
const dropped = { paths: [company.path], targetPath: ['archive'] };

test.each<[string, Model, Thunk, readonly string[]]>([
  ['becomes a definition', ofEntity, convertToDefinition(company), ['company']],
  [
    'refers to a definition that becomes one of the model',
    ofEntity,
    cutPasteDroppedFields({ paths: [['orders', 'own', 'company']], targetPath: ['model', 'definitions'] }),
    ['company'],
  ],
  ['is dragged to another entity', ofEntity, cutPasteDroppedFields(dropped), ['company']],
  ['is copied to another entity', ofEntity, copyPasteDroppedFields(dropped), ['company']],
  ['is copied to another model', ofEntity, copyInto(company), ['company']],
  ['is copied there with a definition of the model', ofModel, copyInto(company), ['company']],
  ['is copied there twice', ofModel, copyInto(company, 2), ['company']],
  ['is copied there with its entity', ofModel, copyInto({ category: 'collection', path: ['orders'] }), ['company']],
])('a field whose structure refers to itself keeps all its levels when it %s', (_, mainModel, edit, names) => {
  const { dispatch, getState } = createWindowStore({
    services: {} as WindowServices,
    isChecked: true,
    preloadedState: { mainModel, layout: emptyLayout, targets: builtInRegistry },
  });
  dispatch(edit);
  const model = getState().mainModel;
  // Exactly one definition is expected, also after pasting twice: the second paste has to use the
  // one that the first brought along.
  expect(model.definitions?.properties?.map(({ name }) => name)).toEqual(names);

  // A copy leaves its source in "orders", which would match too, so the last match is taken. Two
  // properties are the "name" and "parent" of a company, whether the field has them itself or
  // shows them from a definition.
  const collection = model.collections?.findLast(({ properties = [] }) =>
    properties.some((each) => getShownDefinition(model, each).properties?.length === 2),
  );
  const schema = convertEntityToJsonSchema({
    target,
    model,
    collection: collection!,
    definitionsRender: 'internal',
    schemaType: 'standard',
    removeIds: true,
  });
  // With 2 levels and 'b' this gives { name: 'a', parent: { name: 'a', parent: { name: 'b' } } },
  // so the given name stands only in the innermost company.
  const nest = (levels: number, name: unknown): object =>
    levels > 0 ? { name: 'a', parent: nest(levels - 1, name) } : { name };
  expect(findViolations({ schema, data: { company: nest(4, 'b') } })).toEqual([]);
  // A schema that had lost its deeper levels might accept anything there. The number 1 as the
  // fifth name must therefore be refused, which proves that the innermost company is still
  // checked.
  expect(findViolations({ schema, data: { company: nest(4, 1) } })).toMatchObject([{ keyword: 'type' }]);
});
