import { atOnce } from '../../common/breathe.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { Field } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import { pointingKeys, relationshipLinkKeys } from '../../model/propertyRoles.ts';
import { repairLinksOfMany } from '../../modelling/edits/repairLinks.ts';
import { repairNesting } from '../../modelling/entities/repairNesting.ts';
import { getDefaultType } from '../../modelling/fieldTypes/fieldTypes.ts';
import { isReference, isThere } from '../../modelling/navigation.ts';
import type { PartsRequest } from '../reading/reader.ts';

/**
 * Removes links to assets that people have deleted in the dictionary, while others still refer to them. Keys,
 * relationships and views lose them, and a reference becomes a field of its own.
 */
export const removeLostLinks = (
  { target, model: before }: Pick<PartsRequest, 'target' | 'model'>,
  model: Model,
  warn: (message: string) => void,
): Model => {
  const withoutWay = (field: Field, ownerId?: Id): Field => {
    const { refType, refIdPath = [] } = field;
    // A column may have been moved to another entity, without the definitions of its own.
    const isInReach = refType !== 'internal' || refIdPath[0] === ownerId;
    // If the domain is read into a model, that still has what was deleted here.
    if (!isReference(field) || (isInReach && [model, before].some((each) => isThere(each, refIdPath)))) return field;
    warn(getTargetText(target, 'DATA_DICTIONARY___REFERENCE_LOST', { name: field.name ?? '' }));
    return { ...omit(field, aboutDefinition), type: getDefaultType(target) };
  };
  const { collections = [], views = [], buckets = [], graphConnections, definitions } = model;
  const entities = indexById(collections);
  const withoutLostLinks = repairNesting({
    ...model,
    collections: mapList(collections, (entity) => mapFieldsBelow(entity, (field) => withoutWay(field, entity.id))),
    ...(graphConnections && {
      graphConnections: mapList(graphConnections, (edge) =>
        mapFieldsBelow(edge, (field) => withoutWay(field, edge.id)),
      ),
    }),
    ...(definitions && {
      // A column that was moved here is no longer an end of a relationship.
      definitions: mapFieldsBelow(definitions, (field) => omit(withoutWay(field), relationshipLinkKeys)),
    }),
    views: mapList(views, (view) => (view.viewOn && !entities.has(view.viewOn) ? { ...view, viewOn: '' } : view)),
  });
  const shown = views.flatMap(({ properties = [] }) => properties.flatMap(({ refIdPath = [] }) => refIdPath[0] ?? ''));
  const owners = new Set([...[...buckets, ...collections, ...views].map(({ id }) => id), ...shown]);
  return atOnce(repairLinksOfMany({ target, model: withoutLostLinks }, [...owners]));
};

const aboutDefinition = [...pointingKeys, 'referenceDiff', 'properties'];
