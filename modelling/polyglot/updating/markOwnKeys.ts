import { isEqual } from '../../../common/records.ts';
import type { Container } from '../../../model/container.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Field, TreeItem } from '../../../model/field.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { changeById } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { getProperty, listRows, textOf } from '../../../model/objects.ts';
import { listDifferingRows } from '../../../model/referenceDiff.ts';
import { getContainerLevelKeyConfig } from '../../convert/containerKeys.ts';
import { applyKey } from '../../edits/containerKeyFields.ts';
import { changeField } from '../../edits/fieldTree.ts';
import type { ModelOfTarget } from '../../edits/modelOfTarget.ts';
import { changeShownItem, getShownItem } from '../../edits/shownItems.ts';
import { findFieldById } from '../../fieldIndex.ts';
import { getCompositeKeywords, setPrimaryMark } from '../../keys/fieldKeys.ts';
import { mapKeyRows } from '../../keys/keyLinks.ts';
import { markKeyFieldsInModel } from '../../keys/markKeyFields.ts';
import { findPrimaryKey } from '../../keys/uniqueKeys.ts';
import { asOwnItem } from '../asOwnItem.ts';
import { getOriginId } from '../links.ts';
import { findDefinition } from './places.ts';

/**
 * Fields come from a source with marks for the keys that they have there. Where the derived model has changed the keys
 * of their entity or its container, the marks are updated here.
 * @param before the model before the update
 */
export const markOwnKeys = ({ target, model }: ModelOfTarget, before: Model): Model => {
  const marked = markChangedKeys({ target, model }, before);
  return (marked.collections ?? []).reduce((changed, entity) => {
    const met = findMetKey(before, marked, entity);
    if (!met) return changed;

    const ours = indexById(met.ours);
    const unlisted = met.isListNew ? withoutKeyList({ target, model: changed }, entity) : changed;
    const { properties = [] } = asOwnItem(unlisted, indexById(unlisted.collections).get(entity.id) ?? entity);
    const wrong = properties.filter(({ id, primaryKey }) => Boolean(primaryKey) !== ours.has(id));
    return wrong.reduce(
      (each, { id }) =>
        changeField(each, [entity.id, entity.ref ?? '', id], (field) => setPrimaryMark(field, ours.has(id))),
      unlisted,
    );
  }, marked);
};

const withoutKeyList = ({ target, model }: ModelOfTarget, entity: Entity): Model => {
  const before = getShownItem(model, entity);
  const after = { ...before, primaryKey: [] };
  const unlisted = changeShownItem(model, entity, () => after) as Entity;
  const collections = changeById(model.collections ?? [], entity.id, () => unlisted);
  return markKeyFieldsInModel({ ...model, collections }, { target, category: 'collection', before, after });
};

/**
 * The primary key that a table has been given here, if its source has given it another one since. It is one value, and
 * stays: both together would be a key that nobody has meant. A list of columns that is gone was named as a row.
 */
export const findMetKey = (before: Model, model: Model, entity: Entity): MetKey | undefined => {
  const was = indexById(before.collections).get(entity.id);
  const [old, definition] = [before, model].map((each) => findDefinition(each, getOriginId(entity)));
  if (!was || !old || !definition || old === definition) return undefined;

  const own = asOwnItem(before, was);
  const shown = asOwnItem(model, entity);
  const [hadList, hasList] = [own, shown].map(({ primaryKey }) => listRows(primaryKey).length > 0);
  if (hadList && !hasList) return undefined;
  const [base, known, theirs] = [old, own, definition].map(findPrimaryKey) as [Columns, Columns, Columns];
  const ours = known.filter(({ id }) => indexById(shown.properties).has(id));
  const isSame = (one: Columns, other: Columns): boolean =>
    one.length === other.length && one.every(({ id }) => indexById(other).has(id));
  const isGone = known.length > 0 && ours.length === 0;
  return isGone || [known, theirs].some((key) => isSame(key, base)) || isSame(ours, theirs)
    ? undefined
    : { ours, theirs, isListNew: hasList === true && !hadList };
};

type Columns = readonly Field[];

interface MetKey {
  readonly ours: Columns;
  readonly theirs: Columns;
  /** Whether the source lists the columns of its key, and the one from here has only marks. */
  readonly isListNew: boolean;
}

const markChangedKeys = ({ target, model }: ModelOfTarget, before: Model): Model =>
  (model.collections ?? []).reduce((changed, entity) => {
    const definition = findDefinition(model, getOriginId(entity));
    if (!definition) return changed;

    const was = indexById(before.collections).get(entity.id);
    const left = indexById(before.buckets).get(was?.bucketId ?? '');
    const keyed =
      was?.bucketId === entity.bucketId
        ? changed
        : applyContainerKeys({ target, model: changed }, entity, { definition, left });
    const old = was && findDefinition(before, getOriginId(was));
    if (!old || listDifferingRows(was.referenceDiff).length === 0 || isEqual(old, definition)) return keyed;

    return markAsShown(
      { target, model: keyed },
      { old, definition, shownBefore: getShownItem(before, was), shown: getShownItem(model, entity) },
    );
  }, model);

/**
 * Replaces the container keys that an entity has from its container in the source, or from the one that it was in
 * before.
 */
const applyContainerKeys = (
  { target, model }: ModelOfTarget,
  entity: Entity,
  { definition, left }: { readonly definition: TreeItem; readonly left: Container | undefined },
): Model => {
  const container = indexById(model.buckets).get(entity.bucketId ?? '');
  const before = findDefinition(model, textOf(definition.bucketId)) as Container | undefined;
  if (!container || !before) return model;

  return getContainerLevelKeyConfig(target)
    .flatMap(({ fieldKeyword }) => [`${fieldKeyword}Name`, `${fieldKeyword}Type`])
    .filter((fieldKeyword) =>
      [before, left].some(
        (other) => other && getProperty(other, fieldKeyword) !== getProperty(container, fieldKeyword),
      ),
    )
    .reduce(
      (changed, fieldKeyword) => applyKey({ target, model: changed }, entity.id, { container, before, fieldKeyword }),
      model,
    );
};

/** Marks fields by the source's keys where the source has changed their marks, and all others as they were before. */
const markAsShown = (
  { target, model }: ModelOfTarget,
  { old, definition, shownBefore, shown }: Readonly<Record<'old' | 'definition' | 'shownBefore' | 'shown', TreeItem>>,
): Model => {
  const isRemarked = (id: Id): boolean => !isEqual(listMarks(old, id), listMarks(definition, id));
  const mark = (changed: Model, marking: TreeItem, isMeant: (id: Id) => boolean): Model => {
    const pickMeantRows = (item: TreeItem): TreeItem =>
      mapKeyRows({
        target,
        item,
        category: 'collection',
        change: (row) => (isMeant(row.keyId ?? '') ? row : undefined),
      });
    return markKeyFieldsInModel(changed, {
      target,
      category: 'collection',
      before: pickMeantRows(marking),
      after: pickMeantRows(shown),
    });
  };

  return mark(mark(model, definition, isRemarked), shownBefore, (id) => !isRemarked(id));
};

const listMarks = (entity: TreeItem, fieldId: Id): readonly string[] => {
  const field = findFieldById(entity, fieldId);
  return getCompositeKeywords(field).filter((keyword) => getProperty(field, keyword));
};
