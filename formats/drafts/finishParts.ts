import { checkFeature } from '../../config/features/features.ts';
import { convertNonRequiredAsNull } from '../../modelling/convert/optionalAsNull.ts';
import { normalize } from '../../modelling/normalization/normalize.ts';
import type { ModelParts, ReadOptions, ReadRequest } from '../importing/reader.ts';
import { placePrimaryKey } from './placeKeys.ts';
import { findTypeOfKind } from './typeOfKind.ts';

/** What is done to nested entities of any source: normalization where it was chosen, and what the target asks for. */
export const finishParts = ({ target, model, options }: ReadRequest, read: ModelParts): ModelParts => {
  const keyType = findTypeOfKind(target, 'int64');
  const flat = isNormalizing(options) ? { ...read, ...normalize({ target, model, keyType, ...read }) } : read;
  const edges = flat.relationships?.filter(({ level }) => level === 'entity') ?? [];
  const graphConnections = edges.map(({ id, name }) => ({ id, name, properties: [] }));
  const collections = flat.collections?.map((entity) => placePrimaryKey(target, entity));
  const parts = { ...flat, collections, ...(checkFeature(target, 'graphDB') && { graphConnections }) };
  if (!checkFeature(target, 'reverseMissedJsonPropertyAsNull')) return parts;

  const definitions = { id: model.definitions?.id ?? '', properties: parts.definitions };
  const context = { target, model: { ...model, collections: parts.collections, definitions } };
  return {
    ...parts,
    collections: parts.collections?.map((entity) => convertNonRequiredAsNull(entity, context)),
    definitions: convertNonRequiredAsNull({ ...definitions, type: 'definitions' }, context).properties,
  };
};

export const isNormalizing = ({ normalization, destination }: ReadOptions): boolean =>
  normalization === true && destination !== 'model_definition';
