import type { TargetConfigs } from '../../config/target.ts';
import type { Definition, Field, TreeItem } from '../../model/field.ts';
import { getAssociatedId, type Id } from '../../model/ids.ts';
import { mapList } from '../../model/lists.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { withChanges } from '../../model/objects.ts';
import { convertReferenceToAttribute } from '../convert/references.ts';
import { listNames } from '../items/idToNames.ts';
import { isReference } from '../navigation.ts';
import { listLinkedDefinitions } from './readModels.ts';

export interface OpenedModel {
  readonly model: Model;
  /** The definitions that the opened fields show, by the ids of these fields. */
  readonly definitionIds: ReadonlyMap<Id, Id>;
}

/**
 * Replaces references to these definitions by content, for comparisons that show where a changed definition is used.
 * The result is never stored.
 */
export const openReferencesTo = (target: TargetConfigs, model: Model, ids: ReadonlySet<Id>): OpenedModel => {
  const definitionIds = new Map<Id, Id>();
  /** The fields inside of opened definitions. References among them stay closed, since they may lead back. */
  const inside = new Set<Id>();
  const withOwnIds = (field: Field, reference: Field): Field =>
    mapFieldsBelow(field, (each) => {
      const id = getAssociatedId(reference.id, each.id);
      inside.add(id);
      return { ...each, id };
    });
  const open = (field: Field): Field => {
    const definitionId = field.refIdPath?.[2] ?? '';
    if (!isReference(field) || !ids.has(definitionId) || inside.has(field.id)) return field;
    definitionIds.set(field.id, definitionId);
    return withOwnIds(convertReferenceToAttribute(target, field, model), field);
  };
  const openBelow = <Item extends TreeItem>(item: Item): Item => mapFieldsBelow(item, open);
  const { collections, graphConnections, definitions } = model;
  const opened = withChanges(model, {
    ...(collections && { collections: mapList(collections, openBelow) }),
    ...(graphConnections && { graphConnections: mapList(graphConnections, openBelow) }),
    ...(definitions && {
      definitions: withChanges(definitions, {
        properties: mapList<Definition>(definitions.properties ?? [], (each) => openBelow(open(each))),
      }),
    }),
  });
  // Keys still name the fields of the definitions.
  const names = listNames(listLinkedDefinitions(model));
  return { model: { ...opened, idToNameHashTable: Object.fromEntries(names) }, definitionIds };
};
