import type { TargetConfigs } from '../../config/target.ts';
import type { Definition, Field, TreeItem } from '../../model/field.ts';
import { getAssociatedId, type Id } from '../../model/ids.ts';
import { mapList } from '../../model/lists.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { withChanges } from '../../model/objects.ts';
import { convertReferenceToAttribute } from '../convert/references.ts';
import { isReference } from '../navigation.ts';

export interface OpenedModel {
  readonly model: Model;
  /** Which definition each opened field shows, by the field's id. */
  readonly definitionIds: ReadonlyMap<Id, Id>;
}

/** Only to look at: the references to these definitions have their content, so that whoever uses them is seen to change. */
export const openForUsers = (target: TargetConfigs, model: Model, ids: ReadonlySet<Id>): OpenedModel => {
  const definitionIds = new Map<Id, Id>();
  /** What is in a definition that has been opened. Others in it stay closed: they may lead back. */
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
  const { collections, definitions } = model;
  const opened = withChanges(model, {
    ...(collections && { collections: mapList(collections, openBelow) }),
    ...(definitions && {
      definitions: withChanges(definitions, {
        properties: mapList<Definition>(definitions.properties ?? [], (each) => openBelow(open(each))),
      }),
    }),
  });
  return { model: opened, definitionIds };
};
