import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { isEqual } from '../../common/records.ts';
import { listTrees } from '../../model/modelParts.ts';
import { withNote } from '../../model/systemData.ts';
import { getName } from '../items/idToNames.ts';
import type { ApiSource } from './apiModel.ts';
import { findSchemas, getSchemaId, listDefinitions, listWithSchema } from './findSchemas.ts';

// An API model notes what its source had when it was made last, and what it has got of that. So what people have deleted
// from it stays out, and what is new or gone in the source can be told.

type Source = Pick<ApiSource, 'file' | 'folders'>;

const getNoted = ({ quorvelanMeta }: Model, { file }: Source): Readonly<Record<Id, boolean>> | undefined =>
  quorvelanMeta?.apiSources?.[file.jsonData.id];

export const noteSource = (model: Model, source: Source): Model => {
  const { jsonData } = source.file;
  const { relationships = [] } = jsonData;
  const noted = getNoted(model, source);
  const entities = listWithSchema(jsonData);
  const schemas = findSchemas(model, { ...source, entities });
  const isThere = ({ id }: { readonly id: Id }): boolean =>
    noted?.[id] === true || schemas.has(id) || indexById(model.relationships).has(getSchemaId(id));
  const items = Object.fromEntries([...entities, ...relationships].map((each) => [each.id, isThere(each)]));
  if (isEqual(items, noted)) return model;
  return withNote(model, 'apiSources', { ...model.quorvelanMeta?.apiSources, [jsonData.id]: items });
};

/** Whether people have deleted from the API model what it had got of an item of the source. */
export const createDeletedCheck = (model: Model, source: Source): ((item: { readonly id: Id }) => boolean) => {
  const noted = getNoted(model, source);
  const schemas = findSchemas(model, { ...source, entities: listWithSchema(source.file.jsonData) });
  return ({ id }) => noted?.[id] === true && !schemas.has(id) && !indexById(model.relationships).has(getSchemaId(id));
};

/** What the API model has got from the source, and the source hasn't any more. */
export const listGoneNames = (model: Model, source: Source): readonly string[] => {
  const { relationships = [], ...others } = source.file.jsonData;
  const there = new Set([...listTrees(others), ...relationships].map(({ id }) => id));
  const gone = new Set(
    Object.keys(getNoted(model, source) ?? {}).flatMap((id) => (there.has(id) ? [] : getSchemaId(id))),
  );
  return listDefinitions(model).flatMap(({ item }) => (gone.has(item.id) ? getName(item) : []));
};

/** What the source has got since the API model was made of it. Nothing if it wasn't. */
export const listNewEntities = (model: Model, source: Source): readonly TreeItem[] => {
  const noted = getNoted(model, source);
  if (!noted) return [];
  const entities = listWithSchema(source.file.jsonData);
  const schemas = findSchemas(model, { ...source, entities });
  return entities.filter(({ id }) => noted[id] === undefined && !schemas.has(id));
};
