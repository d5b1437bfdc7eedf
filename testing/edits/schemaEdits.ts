/*
 * Imitates someone who edits the schema of an entity as text. The thunk derives the schema from
 * the current state, changes, drops or moves some properties at random, and reads the result back
 * into an entity that replaces the old one. Its choices fall on dispatch, so `NothingToPick` is
 * thrown then too.
 */
import { type JsonSchema, listNamedSchemas, mapJsonSchema } from '../../formats/jsonSchema/jsonSchema.ts';
import { getNewGuid } from '../../model/ids.ts';
import { recordOrEmpty } from '../../model/objects.ts';
import { replaceEntity } from '../../ui/preview/editSchema.ts';
import { findReadOnlyReason, getPreview, getSchema } from '../../ui/preview/preview.ts';
import { readEdit } from '../../ui/preview/typedSchema.ts';
import type { Thunk } from '../../ui/store/store.ts';
import { type Chance, NothingToPick } from './chance.ts';

type Entry = readonly [string, JsonSchema];

/** The changes that a person may make to one property in the text of a schema. */
const changes: readonly ((entry: Entry) => readonly Entry[])[] = [
  () => [],
  ([, schema]) => [[`f${getNewGuid().slice(0, 6)}`, schema]],
  (entry) => [entry, [`f${getNewGuid().slice(0, 6)}`, entry[1]]],
  ([name]) => [[name, { type: 'boolean' }]],
  ([name, schema]) => [[name, { type: 'object', properties: { inner: schema } }]],
  // Comments that a model can't store.
  ([name, schema]) => [[name, { ...schema, description: 'Typed', comments: ['by', 'hand'] }]],
];

export const editSchemaText =
  ({ model, pick }: Chance): Thunk =>
  (dispatch, getState) => {
    const schemaType = pick(['full', 'extended'] as const);
    const preview = { ...getPreview(getState(), pick(model.collections).id), schemaType };
    if (findReadOnlyReason(preview)) throw new NothingToPick();

    const cut: Entry[] = [];
    // Removes a property where it stands but remembers it, so that it can turn up elsewhere,
    // unlike the change that returns no entries.
    const cutOut = (entry: Entry): readonly Entry[] => {
      cut.push(entry);
      return [];
    };
    const edited = mapJsonSchema(getSchema(preview), (node) => {
      const entries = listNamedSchemas(node['properties']);
      // With an even `pick`, one property in three changes.
      const changed = entries.flatMap((entry) =>
        pick([true, false, false]) ? pick([...changes, cutOut])(entry) : [entry],
      );
      return entries.length > 0 ? { ...node, properties: Object.fromEntries(changed) } : node;
    });
    // What was cut lands at the root: `city` cut from `address` becomes a root property. This must
    // follow the mapping, which fills `cut`. On equal names the property still at the root wins,
    // and among cut ones the last.
    const properties = { ...Object.fromEntries(cut), ...recordOrEmpty(edited['properties']) };
    dispatch(replaceEntity(readEdit(preview, { ...edited, properties }), preview.id));
  };
