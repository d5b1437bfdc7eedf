import type { TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { withNote } from '../../model/systemData.ts';
import type { ApiSource } from './apiModel.ts';
import { findSchemas, listWithSchema } from './findSchemas.ts';

// An API model may be made of all entities of a model, or of some that a person has chosen. Only the former misses what is
// new there, and its updates say so.

/** Notes whether the API model has all of the source. */
export const noteWholeSource = (model: Model, source: Pick<ApiSource, 'file' | 'folders'>): Model => {
  const { [source.file.jsonData.id]: isWhole = false, ...others } = model.quorvelanMeta?.wholeSources ?? {};
  const isWholeNow = listWithoutSchema(model, source).length === 0;
  if (isWhole === isWholeNow) return model;
  return withNote(model, 'wholeSources', { ...others, ...(isWholeNow && { [source.file.jsonData.id]: true }) });
};

/** What a source has got since the API model was made of all that it had. */
export const listMissingEntities = (model: Model, source: Pick<ApiSource, 'file' | 'folders'>): readonly TreeItem[] =>
  model.quorvelanMeta?.wholeSources?.[source.file.jsonData.id] ? listWithoutSchema(model, source) : [];

const listWithoutSchema = (model: Model, source: Pick<ApiSource, 'file' | 'folders'>): readonly TreeItem[] => {
  const entities = listWithSchema(source.file.jsonData);
  const schemas = findSchemas(model, { ...source, entities });
  return entities.filter(({ id }) => !schemas.has(id));
};
