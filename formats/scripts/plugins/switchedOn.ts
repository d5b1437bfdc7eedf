import type { Field, TreeItem } from '../../../model/field.ts';
import { indexById } from '../../../model/indexById.ts';
import { omit, recordOrEmpty } from '../../../model/objects.ts';
import { changeKinds } from '../../delta/delta.ts';
import type { ContainerData, RelationshipEnds } from '../../delta/neighbours.ts';
import { nameApart } from '../../delta/nodes.ts';
import { readChanged } from '../../delta/readDelta.ts';
import { isItemActivated } from '../../writing/deactivated.ts';

/**
 * The entity of a delta model as plugins get it. Scripts that create objects leave out what is deactivated, so what is
 * activated later counts as added. What is deactivated later is still there, and counts as changed.
 */
export const addSwitchedOn = (comparison: TreeItem): TreeItem => ({
  ...comparison,
  properties: comparison.properties?.map(addInGroup) ?? [],
});

const addInGroup = (group: Field): Field => {
  const [added = [], deleted = [], modified = []] = changeKinds.map(
    (kind) => group.properties?.find(({ name }) => name === kind)?.properties,
  );
  const gained = indexById(added);
  const nodes = modified.map((node) => divide(node, gained.get(node.id)));
  if (nodes.every((node) => !node.added)) return group;

  const replaced = new Set(nodes.flatMap(({ added: node }) => node?.id ?? []));
  const lists: Readonly<Record<string, readonly Field[]>> = {
    added: nameApart([
      ...added.filter(({ id }) => !replaced.has(id)),
      ...nodes.flatMap(({ added: node }) => node ?? []),
    ]),
    deleted,
    modified: nodes.flatMap(({ modified: node }) => node ?? []),
  };
  return {
    ...group,
    properties: group.properties?.map((kind) => ({ ...kind, properties: lists[kind.name ?? ''] ?? [] })) ?? [],
  };
};

interface Divided {
  readonly added?: Field;
  readonly modified?: Field;
}

/** Divides a changed object into what is new for the database and what it knows. */
const divide = (node: Field, gained: Field | undefined): Divided => {
  const { old, new: present } = readChanged(node, gained?.properties);
  const create = (created: boolean, properties: readonly Field[]): Field => ({
    ...node,
    properties,
    role: { ...omit(node.role ?? {}, ['compMod', 'required']), ...omit(present.item, ['properties']) },
    compMod: { ...present.marks, created, deleted: false },
  });
  if (isThere(present) && !isThere(old)) return { added: create(true, present.item.properties ?? []) };

  const before = indexById(old.item.properties);
  const isSwitchedOn = (field: Field): boolean =>
    isItemActivated(field) && !isItemActivated(before.get(field.id) ?? field);
  const { true: columns = [], false: others } = Object.groupBy(
    node.properties ?? [],
    (field) => `${isSwitchedOn(field)}`,
  );
  if (columns.length === 0) return { modified: node };
  return {
    added: create(false, [...columns.map((field) => omit(field, ['compMod'])), ...(gained?.properties ?? [])]),
    modified: { ...node, properties: others ?? [] },
  };
};

type Seen = ReturnType<typeof readChanged>['old'];

/** An object is deactivated with its container, and a relationship with each of its ends. */
const isThere = ({ item, marks }: Seen): boolean => {
  const isOn = (each: unknown, { bucketProperties }: ContainerData): boolean =>
    isItemActivated(recordOrEmpty(each)) && isItemActivated(bucketProperties ?? {});
  const { parent, child } = marks as RelationshipEnds;
  return isOn(item, marks) && [parent, child].every((end) => !end || isOn(end, end.compMod));
};
