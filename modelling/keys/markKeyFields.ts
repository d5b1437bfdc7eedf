import { memoize } from '../../common/memoize.ts';
import { isEqual } from '../../common/records.ts';
import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, listRows, textOf } from '../../model/objects.ts';
import { mapProperties } from '../../model/treeWalks.ts';
import { changeField } from '../edits/fieldTree.ts';
import { indexFields } from '../fieldIndex.ts';
import { getDefinitionByReference, getItemByPathWithoutResolvedReferenceDiff, isReference } from '../navigation.ts';
import { findAllReferences } from '../references/allReferences.ts';
import { resolveEntityReferenceDiff } from '../references/polyglot.ts';
import { getPathOfMarkedField } from '../structure.ts';
import { setCompositeField, setPrimaryMark } from './fieldKeys.ts';
import type { KeyRow } from './keyLinks.ts';

/**
 * Updates the marks that fields have from the keys of their entity: part of a composite key, primary and required, and
 * any value that `setFieldPropertyBy` copies to them. A field keeps a mark as long as one of its keys gives it.
 * @param before the entity before its keys changed. Without it, all keys are new
 */
export const markKeyFields = <Item extends TreeItem>({
  target,
  entity,
  before,
}: {
  readonly target: TargetConfigs;
  readonly entity: Item;
  readonly before?: TreeItem;
}): Item => {
  const changes = findChanges({ target, category: 'collection', before, after: entity }, ({ keyId }) => keyId);
  if (changes.size === 0) return entity;

  return {
    ...entity,
    properties: mapProperties(entity.properties, (field) => changes.get(field.id)?.(field) ?? field),
  };
};

export interface KeyChange {
  readonly target: TargetConfigs;
  readonly category: ItemCategory;
  /** The entity, view or container that has the keys, as it is shown. */
  readonly before: TreeItem | undefined;
  readonly after: TreeItem;
  /** A model that still has the fields that have gone from definitions: references to these keep no marks of them. */
  readonly former?: Model | undefined;
}

/**
 * Does the same in a model, where keys may name fields that the entity shows through references, or fields of a
 * container's entities.
 */
export const markKeyFieldsInModel = (model: Model, change: KeyChange): Model => {
  const { after, former } = change;
  const findCarrier = ({ keyId = '', path }: KeyRow) =>
    (
      (keyId ? path && getPathOfMarkedField(model, path) : path) ??
      findMarkedField(model, after, keyId) ??
      (former && findMarkedField(former, after, keyId))
    )?.join();

  return [...findChanges(change, findCarrier)].reduce(
    (changed, [path, mark]) => changeField(changed, path.split(','), mark),
    model,
  );
};

/** The item that has the marks of a field. Definitions are shared, so a field in one is marked on the reference. */
const findMarkedField = (model: Model, owner: TreeItem, id: string): IdPath | undefined => {
  const stored = getItemByPathWithoutResolvedReferenceDiff(model, [owner.id]) ?? owner;
  const content = resolveEntityReferenceDiff({ model, reference: stored }) ?? stored;
  const hasField = ({ reference }: { readonly reference: TreeItem }): boolean => {
    const definition = getDefinitionByReference(reference, model, 'shown');
    return definition !== undefined && (definition.id === id || indexFields(definition).has(id));
  };
  const own = indexFields(content).get(id)?.path;
  // A key of a view may name a field of the entity that it is defined on.
  const source = own ? undefined : indexById(model.collections).get(textOf(owner.viewOn) ?? '');
  const inSource = source && indexFields(source).get(id)?.path;
  if (inSource) return inSource;

  const path = own ?? findAllReferences(content).find(hasField)?.path;

  return path && (isReference(stored) ? [owner.id, ...path] : path);
};

type FindCarrier = (row: KeyRow) => string | undefined;

/** The changes for each field, by the key that `findCarrier` gives for it. */
const findChanges = (
  { target, category, before, after }: KeyChange,
  findCarrier: FindCarrier,
): ReadonlyMap<string, (field: Field) => Field> => {
  const changes = new Map<string, (field: Field) => Field>();
  for (const rule of findRules(getConfigStructureByItemAndCategory({ target, item: {}, category }))) {
    const [root = ''] = rule.lists[0] ?? [];
    if (rule.lists.length === 1 && getProperty(before, root) === getProperty(after, root)) continue;

    const old = readMarks(before, rule, findCarrier);
    const now = readMarks(after, rule, findCarrier);
    for (const carrier of new Set([...old.keys(), ...now.keys()])) {
      if (isEqual(old.get(carrier), now.get(carrier))) continue;
      const earlier = changes.get(carrier) ?? ((field: Field) => field);
      changes.set(carrier, (field) =>
        setMark({ target, field: earlier(field), rule, value: now.get(carrier) ?? false }),
      );
    }
  }
  return changes;
};

/** One mark, and the key lists that give it. */
interface Rule {
  readonly keyword: string;
  /** Each list is given by the keywords of the groups around it and its own. */
  readonly lists: readonly (readonly string[])[];
  /** `handedOn`: the mark is a copy of another value of the row. */
  readonly kind: 'primary' | 'composite' | 'handedOn';
}

const findRules = memoize((descriptors: readonly PropertyDescriptor[]): readonly Rule[] =>
  [...Map.groupBy(listRules(descriptors, []), ({ keyword }) => keyword).values()].flatMap((same) =>
    same[0] ? [{ ...same[0], lists: same.flatMap(({ lists }) => lists) }] : [],
  ),
);

/** Whether a target has primary keys of several fields, which makes a difference to these. */
export const hasPrimaryKeyList = (target: TargetConfigs): boolean =>
  findRules(getConfigStructureByItemAndCategory({ target, item: {}, category: 'collection' })).some(
    ({ kind }) => kind === 'primary',
  );

const listRules = (descriptors: readonly PropertyDescriptor[], above: readonly string[]): readonly Rule[] =>
  descriptors.flatMap((descriptor): readonly Rule[] => {
    const { fieldKeyword: keyword = '', structure, setFieldPropertyBy, isCompositeKey } = descriptor;
    if (structure) return listRules(structure, [...above, keyword]);
    if (setFieldPropertyBy) return [{ keyword, lists: [[...above, setFieldPropertyBy]], kind: 'handedOn' }];

    const kind = isPrimaryKey(descriptor) ? 'primary' : 'composite';
    return isCompositeKey ? [{ keyword, lists: [[...above, keyword]], kind }] : [];
  });

const isPrimaryKey = ({ fieldType, fieldKeyword, changeAction = '' }: PropertyDescriptor): boolean =>
  fieldType === 'primaryKeySetter' ||
  fieldKeyword === 'compositePrimaryKey' ||
  /^add(?:View)?CompositePrimaryKey/.test(changeAction);

const readMarks = (item: TreeItem | undefined, rule: Rule, findCarrier: FindCarrier): ReadonlyMap<string, unknown> => {
  const read = (holder: Values, [keyword = '', ...below]: readonly string[]): readonly [string, unknown][] => {
    const rows = listRows(holder[keyword]);
    if (below.length > 0) return rows.flatMap((row) => read(row, below));

    const value = rule.kind === 'handedOn' ? holder[rule.keyword] : true;
    return (value ? rows : []).flatMap((row) => findCarrier(row) ?? []).map((carrier) => [carrier, value]);
  };
  return new Map(rule.lists.flatMap((keywords) => read(item ?? {}, keywords)));
};

type Values = Readonly<Record<string, unknown>>;

const setMark = ({
  target,
  field,
  rule: { keyword, kind },
  value,
}: {
  readonly target: TargetConfigs;
  readonly field: Field;
  readonly rule: Rule;
  readonly value: unknown;
}): Field => {
  if (kind === 'handedOn') return { ...field, [keyword]: value };

  const isPart = value === true;
  if (Boolean(getProperty(field, keyword)) === isPart) return field;
  const marked = setCompositeField({ target, field, fieldKeyword: keyword, value: isPart });
  return kind === 'primary' ? setPrimaryMark(marked, isPart) : marked;
};
