import type { TargetConfigs } from '../../config/target.ts';
import { getWrittenDialect } from '../../config/writtenDialect.ts';
import type { Definition, Field, TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, isBlank, listRows, omit, textOf } from '../../model/objects.ts';
import { getFieldPaths, relationshipTypes } from '../../model/relationship.ts';
import { findRulesOf } from '../columnTypes/dialectRules.ts';
import { spellType } from '../columnTypes/spellType.ts';
import { findUnlimited, isInKey, withLengthOfKey } from '../columnTypes/unsizedColumns.ts';
import { takeType } from '../columnTypes/takeType.ts';
import { resolveReference } from '../convert/references.ts';
import type { ChangeAt } from '../edits/changeItemAt.ts';
import { type ChangedTree, findAffectedOwners, findChangedTrees } from '../edits/changedTrees.ts';
import { changeFields, getParent, getParentPath } from '../edits/fieldTree.ts';
import type { ModelOfTarget } from '../edits/modelOfTarget.ts';
import { typeOf } from '../fieldTypes/fieldTypes.ts';
import { setPrimaryMark } from '../keys/fieldKeys.ts';
import { hasPrimaryKeyList } from '../keys/markKeyFields.ts';
import { findFieldById, indexFields } from '../fieldIndex.ts';
import { getItemByPath, isReference } from '../navigation.ts';
import { getPathOfRootReference } from '../structure.ts';
import { relationshipsOf } from './relationshipsOf.ts';
import { checkFieldsAllowRelationshipType } from './rules.ts';

interface Followed {
  readonly model: Model;
  /** The columns that got another type. */
  readonly paths: readonly IdPath[];
}

/**
 * Gives the columns of foreign keys the new type of the key that they refer to, if they had its old one. Otherwise, the
 * database would drop those keys, and documents wouldn't find each other. What the edit has changed itself stays as it
 * is, and so does a definition that others may use: its relationships are marked.
 * @param versions the model before the edit, or both sides of a merge. A key that one of them has so stays as it is.
 */
export const followKeyTypes = ({ target, model: given }: ModelOfTarget, ...versions: readonly Model[]): Followed => {
  const limited = limitNewKeys({ target, model: followDefaults(given, versions), versions });
  const edited = markNewKeys({ target, model: limited, versions });
  const trees = versions
    .flatMap((before) => findChangedTrees(before, edited))
    .filter(({ above, ...tree }) => above.length === 0 || mayHaveOtherTypes(target, tree));
  const followed = new Map<string, IdPath>();
  let model = edited;
  let owners = findAffectedOwners({ target, model }, trees);
  // The columns that follow may be keys themselves.
  while (owners.size > 0) {
    const following = findFollowing({ target, model, versions }, owners).filter(
      ({ path }) => !followed.has(path.join()),
    );
    for (const { path } of following) followed.set(path.join(), path);
    model = changeFields(model, following);
    owners = new Set(following.flatMap(({ path }) => path[0] ?? []));
  }
  return { model, paths: [...followed.values()] };
};

/**
 * Columns may repeat the default of their definition. They get its new one then, unless they have another. Those without
 * any show that of their definition anyway.
 */
const followDefaults = (model: Model, versions: readonly Model[]): Model => {
  const { definitions } = model;
  if (!definitions || versions.some((before) => before.definitions === definitions)) return model;
  const changes = [...indexFields(definitions).values()].flatMap(({ field: definition }): readonly ChangeAt[] => {
    const { definitionRefs = [], default: now } = definition as Definition;
    const formers = versions.map(
      (before) => before.definitions && findFieldById(before.definitions, definition.id)?.default,
    );
    if (definitionRefs.length === 0 || formers.some((former) => isBlank(former) || former === now)) return [];
    const follow = (field: TreeItem): TreeItem =>
      formers.includes((field as Field).default)
        ? { ...omit<TreeItem>(field, ['default']), ...(!isBlank(now) && { default: now }) }
        : field;
    return definitionRefs.filter((path) => path.length > 1).map((path) => ({ path, change: follow }));
  });
  return changes.length > 0 ? changeFields(model, changes) : model;
};

/**
 * Gives texts and bytes of any length the longest that a key can have, where an edit has put them into a key or an index,
 * or has taken the length of one. Otherwise, the server would refuse these, and with a key its whole table.
 */
const limitNewKeys = ({ target, model, versions }: Versions): Model => {
  if (versions.includes(model) || !findRulesOf(target)?.limitsKeys) return model;
  const changes = (model.collections ?? []).flatMap((entity): readonly ChangeAt[] => {
    const formers = versions.flatMap((before) => {
      const former = indexById(before.collections).get(entity.id);
      return former ? [{ before, former }] : [];
    });
    if (formers.length === 0 || formers.some(({ former }) => former === entity)) return [];
    const path = getParentPath(model, [entity.id]);
    const accepted = new Set(
      formers.flatMap(({ before, former }) => [...findUnlimitedKeys(getParent(before, [entity.id]) ?? former)]),
    );
    return [...findUnlimitedKeys(getParent(model, [entity.id]) ?? entity)]
      .filter((id) => !accepted.has(id))
      .map((id) => ({ path: [...path, id], change: (field) => withLengthOfKey(field as Field) }));
  });
  return changes.length > 0 ? changeFields(model, changes) : model;
};

/** Columns that an edit has marked as a key itself, or no longer, are changed as by a key in a list of their table. */
const markNewKeys = ({ target, model, versions }: Versions): Model => {
  if (versions.includes(model) || !hasPrimaryKeyList(target)) return model;
  const changes = (model.collections ?? []).flatMap((entity): readonly ChangeAt[] => {
    const formers = versions.map((before) => indexById(before.collections).get(entity.id));
    if (formers.includes(entity)) return [];
    const path = getParentPath(model, [entity.id]);
    const shownBefore = versions.flatMap((before, place) => getParent(before, [entity.id]) ?? formers[place] ?? []);
    const isOld = ({ id, primaryKey, quorvelanMeta }: Field): boolean =>
      primaryKey
        ? shownBefore.some((former) => findFieldById(former, id)?.primaryKey)
        : !quorvelanMeta?.isOptionalWithoutKey;
    return [...indexFields(getParent(model, [entity.id]) ?? entity).values()]
      .filter(({ field }) => !isOld(field))
      .map((column) => ({
        path: [...path, ...column.path.slice(1)],
        change: (field) => setPrimaryMark(field as Field, Boolean(column.field.primaryKey)),
      }));
  });
  return changes.length > 0 ? changeFields(model, changes) : model;
};

const findUnlimitedKeys = (item: TreeItem): ReadonlySet<Id> => {
  const unlimited = findUnlimited(item);
  const keys = unlimited.size > 0 ? listKeys(item) : unlimited;
  return new Set([...keys].filter((id) => unlimited.has(id)));
};

/** The columns in keys and in indexes that sort their values. */
const listKeys = (item: TreeItem): ReadonlySet<Id> => {
  const sorting = listRows(getProperty(item, 'Indxs')).filter(({ indxType }) => !indxType || indxType === 'Index');
  const indexed = sorting.flatMap(({ indxKey }) => listRows(indxKey).flatMap(({ keyId }) => textOf(keyId) ?? []));
  return new Set([...(item.properties ?? []).flatMap((field) => (isInKey(field) ? field.id : [])), ...indexed]);
};

/** Thousands of keys may have the type of a definition, and most edits only change what is said of it. */
const mayHaveOtherTypes = (
  target: TargetConfigs,
  { before, after }: Pick<ChangedTree, 'before' | 'after'>,
): boolean => {
  if (before === after || !before || !after) return false;
  if (isReference(before) || isReference(after)) return true;

  const children = indexById(after.properties);
  return (
    describeType(target, before as Field) !== describeType(target, after as Field) ||
    (before.properties ?? []).some((field) =>
      mayHaveOtherTypes(target, { before: field, after: children.get(field.id) }),
    )
  );
};

interface Versions extends ModelOfTarget {
  readonly versions: readonly Model[];
}

const findFollowing = ({ target, model, versions }: Versions, owners: ReadonlySet<Id>): readonly ChangeAt[] => {
  const resolve = (version: Model, path: IdPath): Field | undefined => {
    const field = getItemByPath(version, path) as Field | undefined;
    const shown = field && resolveReference({ target, model: version }, field);
    return isReference(shown) ? undefined : shown;
  };
  const getType = (version: Model, path: IdPath): string | undefined => {
    const field = resolve(version, path);
    return field && describeType(target, field);
  };
  return [...new Set([...owners].flatMap((id) => relationshipsOf(model, id)))].flatMap(
    ({ id, parentField, childField }) => {
      const parents = getFieldPaths(parentField);
      return getFieldPaths(childField).flatMap((child, place): readonly ChangeAt[] => {
        const parent = parents[place] ?? [];
        const key = resolve(model, parent);
        const type = key && describeType(target, key);
        const ownType = getType(model, child);
        if (!type || !ownType || type === ownType || !hasOwnType(model, child)) return [];

        const formers = versions.map((version) => ({
          isJoined: indexById(version.relationships).has(id),
          type: getType(version, parent),
          ownType: getType(version, child),
        }));
        const isAsBefore = formers.some((each) => each.isJoined && each.type === type && each.ownType === ownType);
        const isFollowing = !isAsBefore && formers.some((each) => each.type === ownType && each.ownType === ownType);
        return isFollowing ? [{ path: child, change: (field) => takeType(target, field as Field, key) }] : [];
      });
    },
  );
};

/** Whether the type of a field can be changed at this path, and is that of no other field. */
const hasOwnType = (model: Model, path: IdPath): boolean =>
  !isReference(getItemByPath(model, path)) && getPathOfRootReference(model, path) === path;

/** The type of a field that can be part of a foreign key. */
const describeType = (target: TargetConfigs, field: Field): string | undefined => {
  const dialect = getWrittenDialect(target);
  if (dialect) return spellType(dialect, field);

  const { foreignKey } = relationshipTypes;
  const isKey = checkFieldsAllowRelationshipType({ target, fields: [field], relationshipType: foreignKey });
  return isKey && !field.multipleTypes ? typeOf(field) : undefined;
};
