import { memoize } from '../../common/memoize.ts';
import { getTextKeywords } from '../../config/levels/textProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { listTrees } from '../../model/modelParts.ts';
import { getProperty, isRecord, textOf } from '../../model/objects.ts';
import { getFieldPaths, type RelationshipRecord } from '../../model/relationship.ts';
import { getKeyLinksOf } from '../keys/keyLinks.ts';
import { getItemByPath, isReference } from '../navigation.ts';
import { findAllReferences, type FoundReference } from './allReferences.ts';
import { resolveEntityReferenceDiff } from './polyglot.ts';
import { isReferenceToPolyglot } from './referenceKinds.ts';

/** A place that is affected when a field changes. */
export interface Use {
  /** The path of a field, an entity or a relationship. */
  readonly path: IdPath;
  readonly kind: 'origin' | 'reference' | 'parentKey' | 'foreignKey' | 'relationship' | 'key';
  /** The name of a key or an index. */
  readonly name?: string;
}

/**
 * Finds the definition of a field and everything that uses it: references to it and to the items around it, fields of
 * views, keys and indexes, and foreign keys, also those that refer to other foreign keys. For a reference, the uses of
 * its definition are found.
 */
export const findUses = (target: TargetConfigs, model: Model, selected: IdPath): readonly Use[] => {
  const origin = findOrigin(model, selected);
  const { references, ends } = indexUsers(model);
  const uses = new Map<string, Use>();
  const add = (use: Use): boolean => {
    const key = `${use.path.join('/')} ${use.name}`;
    return !uses.has(key) && uses.set(key, use).size > 0;
  };

  // The places where the field is shown, each with the id that keys use there. The loop also reaches those that it
  // adds.
  const places = [{ path: origin, fieldId: origin.at(-1) ?? '' }];
  add({ path: origin, kind: 'origin' });
  for (const { path, fieldId } of places) {
    for (const { reference, path: user } of path.flatMap((id) => references.get(id) ?? [])) {
      const isItself = getReferentId(reference) === fieldId;
      if (add({ path: user, kind: 'reference' }))
        places.push({ path: user, fieldId: isItself ? reference.id : fieldId });
    }
    findKeys(target, model, { entityId: path[0] ?? '', fieldId }).forEach(add);
    for (const { relationshipId, isParent, own, other } of ends.get(fieldId) ?? []) {
      if (own[0] !== path[0]) continue;
      add({ path: [relationshipId], kind: 'relationship' });
      const isNew = other && add({ path: other, kind: isParent ? 'foreignKey' : 'parentKey' });
      if (isNew && isParent) places.push({ path: other, fieldId: other.at(-1) ?? '' });
    }
  }
  return [...uses.values()];
};

/** The path where the selected field is defined, when it was selected through references. */
const findOrigin = (model: Model, selected: IdPath): IdPath => {
  let path = selected;
  // References that lead in a circle are followed only once.
  for (const passed = new Set<Id>(); ;) {
    const at = path.findLastIndex((_id, index) => isReference(getItemByPath(model, path.slice(0, index + 1))));
    const reference = getItemByPath(model, path.slice(0, at + 1));
    const isFollowed = at > 0 && reference?.refIdPath && !passed.has(reference.id);
    if (!isFollowed) return path;

    passed.add(reference.id);
    path = [...reference.refIdPath, ...path.slice(at + 2)];
  }
};

const findKeys = (
  target: TargetConfigs,
  model: Model,
  { entityId, fieldId }: { readonly entityId: Id; readonly fieldId: Id },
): readonly Use[] => {
  const entity = indexById(model.collections).get(entityId);
  if (!entity) return [];

  return (getKeyLinksOf(target, entity).get(fieldId) ?? []).map(({ parentFieldKeyword, groupItemId }) => {
    const rows = [getProperty(entity, parentFieldKeyword)].flat().filter(isRecord);
    const row = rows.find(({ id }) => id === groupItemId) ?? {};
    const [name = ''] = getTextKeywords(target).names.flatMap((keyword) => textOf(row[keyword]) ?? []);
    return { path: [entityId], kind: 'key', name };
  });
};

interface End {
  readonly relationshipId: Id;
  readonly isParent: boolean;
  readonly own: IdPath;
  /** The joined field at the other end. */
  readonly other: IdPath | undefined;
}

/** References by the ids that they lead to, and the ends of relationships by the ids of their fields. */
const indexUsers = memoize((model: Model) => {
  const { collections = [], relationships = [], definitions } = model;
  const blocks = [definitions, model.externalDefinitions].filter((block) => block !== undefined);
  const found: readonly FoundReference[] = [
    ...collections.flatMap((entity) => (isReference(entity) ? { reference: entity, path: [entity.id] } : [])),
    ...listTrees(model).flatMap((owner) => findAllReferences(owner)),
    ...collections.flatMap((entity) => findShownReferences(model, entity)),
    ...(definitions?.properties?.flatMap((each) => findShownReferences(model, each, [model.id, definitions.id])) ?? []),
    ...blocks.flatMap((block) => findAllReferences(block, [model.id])),
  ];

  return {
    references: Map.groupBy(found, ({ reference }) => getReferentId(reference)),
    ends: Map.groupBy(relationships.flatMap(listEnds), ({ own }) => own.at(-1)),
  };
});

/** Finds the references among the fields that a derived entity or definition shows, but doesn't store itself. */
const findShownReferences = (model: Model, reference: TreeItem, above: IdPath = []): readonly FoundReference[] => {
  const shown = isReferenceToPolyglot(reference) ? resolveEntityReferenceDiff({ model, reference }) : undefined;
  return shown ? findAllReferences(shown, [...above, reference.id]) : [];
};

const getReferentId = ({ ref, refIdPath }: TreeItem): Id | undefined => ref ?? refIdPath?.at(-1);

const listEnds = ({ id: relationshipId, parentField, childField }: RelationshipRecord): readonly End[] => {
  const parents = getFieldPaths(parentField);
  const children = getFieldPaths(childField);

  return [
    ...parents.map((own, place) => ({ relationshipId, isParent: true, own, other: children[place] })),
    ...children.map((own, place) => ({ relationshipId, isParent: false, own, other: parents[place] })),
  ];
};
