import { isEqual } from '../../../common/records.ts';
import type { TreeItem } from '../../../model/field.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { getProperty, isBlank, textOf } from '../../../model/objects.ts';
import { noteKeys, pointingKeys } from '../../../model/propertyRoles.ts';
import { isGroup } from '../../../model/referenceDiff.ts';
import { indexFields } from '../../fieldIndex.ts';
import { getCompositeKeywords } from '../../keys/fieldKeys.ts';
import { resolveEntityReferenceDiff } from '../../references/polyglot.ts';
import { getObjects, getOriginId, type ObjectKind, objectKinds } from '../links.ts';
import { listOwnWork } from './ownWork.ts';
import { createPlaceFinder, findDefinition, type Place } from './places.ts';

/** One value in which a derived object, or a field of it, differs from its source. */
export interface OwnValue extends Place {
  readonly object: TreeItem;
  readonly kind: ObjectKind;
  readonly key: string;
  readonly value: unknown;
}

interface ComparedValues {
  /** The values that an update has removed, and not taken elsewhere. */
  readonly lost: readonly OwnValue[];
  /** Those that have stayed although the source has another new value there. */
  readonly both: readonly (OwnValue & { readonly theirs: unknown })[];
}

/** Tells what an update has made of a team's values. */
export const compareOwnValues = (before: Model, after: Model): ComparedValues => {
  const [old, now] = [before, after].map(listOwnValues) as [readonly OwnValue[], readonly OwnValue[]];
  const known = new Set(old.map(identify));
  const staying = new Map(now.map((each) => [identify(each), each.value]));
  const newcomers = now.filter((each) => !known.has(identify(each)));
  const find = createPlaceFinder(before, after);
  // Where something else has replaced an item, or it has moved, that has the values now. Others may have the same ones.
  const isElsewhere = ({ item, path, key, value }: OwnValue): boolean => {
    const ids = new Set([item.id, find(path)?.item.id]);
    const text = textOf(value);
    return newcomers.some(
      (each) =>
        ids.has(each.item.id) &&
        (text ? textOf(each.value)?.includes(text) : each.key === key && isEqual(each.value, value)),
    );
  };
  const present = indexById(objectKinds.flatMap((kind) => getObjects(after, kind)));
  const isThere = (each: OwnValue): boolean => {
    const object = present.get(each.object.id);
    if (!object) return false;
    // Keys and indexes have messages of their own.
    if (!getOriginId(object) || isGroup(each.value) || getCompositeKeywords(each.item).includes(each.key)) return true;
    // It may have moved to another object, which says the same of it.
    const shown = each.path.length > 1 ? (findShown(after, object, each.item.id) ?? find(each.path)?.item) : undefined;
    const value = shown && getProperty(shown, each.key);
    return (
      staying.has(identify(each)) ||
      (shown !== undefined && (isEqual(value || '', each.value || '') || isBlank(each.value)))
    );
  };

  return {
    lost: old.filter((each) => !isThere(each) && !isElsewhere(each)),
    both: old.flatMap((each) => {
      const theirs = isEqual(staying.get(identify(each)), each.value) ? findTheirs(after, each) : undefined;
      return theirs === undefined ? [] : { ...each, theirs };
    }),
  };
};

const identify = ({ object, item, key }: OwnValue): string => [object.id, item.id, key].join(' ');

const listOwnValues = (model: Model): readonly OwnValue[] =>
  objectKinds.flatMap((kind) =>
    getObjects(model, kind).flatMap((object) =>
      listOwnWork(model, object).flatMap(({ item, path, values, added }) => [
        ...Object.entries(values).flatMap(([key, value]) =>
          pointingKeys.includes(key) || key === 'referenceDiffDeleted' ? [] : { object, kind, item, path, key, value },
        ),
        ...added.flatMap((field) =>
          noteKeys.flatMap((key) => {
            const value = getProperty(field, key);
            return isBlank(value) ? [] : { object, kind, item: field, path: [...path, field.id], key, value };
          }),
        ),
      ]),
    ),
  );

const findShown = (model: Model, reference: TreeItem, id: Id): TreeItem | undefined => {
  const shown = resolveEntityReferenceDiff({ model, reference });
  return shown && indexFields(shown).get(id)?.field;
};

/** What the source says now, if that is new and something else. */
const findTheirs = (after: Model, { item, path, key, value }: OwnValue): unknown => {
  const definition = findDefinition(
    after,
    path.findLast((id) => findDefinition(after, id)),
  );
  const now = definition?.id === item.id ? definition : definition && indexFields(definition).get(item.id)?.field;
  const [before, theirs] = [item, now].map((each) => getProperty(each, key) || '');
  const isPlain = [value, theirs].every((each) => typeof each !== 'object');
  return now && isPlain && new Set([value || '', before, theirs]).size === 3 ? theirs : undefined;
};
