import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import { isBlank, omit, pick } from '../../model/objects.ts';
import { getFieldPaths, type RelationshipRecord } from '../../model/relationship.ts';
import { decorateType, getTypeNames } from './columnTypes.ts';
import { findRulesOf } from './dialectRules.ts';
import { countDigits, getKindOfValues, holdsLess } from './narrowing.ts';
import { mssqlTypes } from './typeTables.ts';
import { mapColumns } from './unsizedColumns.ts';

interface Tables {
  readonly collections: readonly Entity[];
  readonly relationships: readonly RelationshipRecord[];
}

interface AlignedKeys {
  readonly collections: readonly Entity[];
  /** The columns that have got another type, with that. */
  readonly changed: readonly string[];
}

/**
 * Gives both ends of a foreign key the same type and size, which SQL Server requires: `shop bigint REFERENCES shop`
 * fails if that table has an `id serial`. That type holds the values of both.
 * @param isFixed whether a column can't change. Then nothing that is joined to it does.
 */
export const alignKeys = (
  target: TargetConfigs,
  { collections, relationships }: Tables,
  isFixed: (field: Field) => boolean = () => false,
): AlignedKeys => {
  if (!findRulesOf(target)?.joinsSameSizes) return { collections, changed: [] };
  const fields = indexById(collections.flatMap(({ properties = [] }) => properties));
  const aligned = new Map<Id, Field>();
  for (const ids of groupPaired(relationships)) {
    const paired = [...ids].flatMap((id) => {
      const field = fields.get(id);
      const type = field?.ref ? undefined : spell(field);
      return field && type ? { field, type } : [];
    });
    // A text that refers to a number doesn't make a text of the key.
    for (const alike of Map.groupBy(paired, ({ type }) => getKindOfValues(type)).values()) {
      const holder = findHolder(alike);
      const others = holder ? alike.filter(({ type }) => type !== spell(holder)) : [];
      const hasFraction = countDigits(spell(holder) ?? '')[1] > 0;
      // No counter has fractions.
      if (others.some(({ field }) => isFixed(field) || (hasFraction && !isBlank(field.identity)))) continue;
      for (const { field } of others) if (holder) aligned.set(field.id, holder);
    }
  }
  if (aligned.size === 0) return { collections, changed: [] };

  const changed: string[] = [];
  const align = (entity: Entity): Entity =>
    mapColumns(entity, (field) => {
      const holder = aligned.get(field.id);
      if (!holder) return field;
      changed.push(`${entity.collectionName}.${field.name} (now ${spell(holder)?.toLowerCase()})`);
      return { ...omit(field, typeKeywords), ...pick(holder, typeKeywords) };
    });
  return { collections: mapList(collections, align), changed };
};

interface TypedColumn {
  readonly field: Field;
  readonly type: string;
}

/** A column whose type holds the values of all these: one of them, or one that is made for that. */
const findHolder = (alike: readonly TypedColumn[]): Field | undefined => {
  const holdsAll = (holder: string): boolean => alike.every(({ type }) => !holdsLess({ old: type, new: holder }));
  const widest = alike.find(({ type }) => holdsAll(type));
  if (widest) return widest.field;

  const digits = alike.map(({ type }) => countDigits(type));
  const [whole = 0, scale = 0] = [0, 1].map((part) => Math.max(...digits.map((each) => each[part] ?? 0)));
  const length = Math.max(...alike.map(({ field }) => Number(field.length) || 0));
  return alike
    .map(({ field }): Field => ({ ...field, ...(scale > 0 ? { precision: whole + scale, scale } : { length }) }))
    .find((field) => holdsAll(spell(field) ?? ''));
};

const spell = (field: Field | undefined): string | undefined =>
  field && decorateType(getTypeNames(field), field, mssqlTypes);

const typeKeywords = ['type', 'childType', 'mode', 'length', 'hasMaxLength', 'precision', 'scale'];

/** Groups of fields that foreign keys connect. */
const groupPaired = (relationships: readonly RelationshipRecord[]): Iterable<ReadonlySet<Id>> => {
  const groups = new Map<Id, Set<Id>>();
  for (const { parentField, childField } of relationships) {
    const [parents, children] = [parentField, childField].map((end) => getFieldPaths(end).map((path) => path.at(-1)));
    for (const [place, parent] of (parents ?? []).entries()) {
      const ends = [parent, children?.[place]].flatMap((id) => id ?? []);
      const [larger = new Set<Id>(), smaller] = ends
        .map((id) => groups.get(id) ?? new Set([id]))
        .toSorted((left, right) => right.size - left.size);
      for (const id of smaller ?? []) larger.add(id);
      for (const id of [...ends, ...(smaller ?? [])]) groups.set(id, larger);
    }
  }
  return new Set(groups.values());
};
