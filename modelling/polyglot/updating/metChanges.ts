import { getConfigStructureByItemAndCategory } from '../../../config/levels/itemProperties.ts';
import { getText } from '../../../config/texts/getText.ts';
import type { Definition, ReferenceDiff, TreeItem } from '../../../model/field.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { getProperty, pick, textOf } from '../../../model/objects.ts';
import { nameKeys, noteKeys } from '../../../model/propertyRoles.ts';
import { isAddedInReference } from '../../../model/referenceDiff.ts';
import type { ModelOfTarget } from '../../edits/modelOfTarget.ts';
import { indexFields } from '../../fieldIndex.ts';
import { getName } from '../../items/idToNames.ts';
import { resolveEntityReferenceDiff } from '../../references/polyglot.ts';
import { getObjects, getOriginId, objectKinds } from '../links.ts';
import { describePlace } from './lostWork.ts';

/**
 * Describes where an update has met what people have said in the derived model: values that both sides have changed,
 * which stay as they are here, and fields that are gone with what was noted on them.
 */
export const describeMetChanges = ({ target, model: before }: ModelOfTarget, after: Model): readonly string[] => {
  const present = indexById(objectKinds.flatMap((kind) => getObjects(after, kind)));
  // Where something else has replaced a field, that has the notes now.
  const known = new Set(listAllNotes(before).map((note) => note.join(' ')));
  const moved = listAllNotes(after).flatMap(([id, text]) => (known.has(`${id} ${text}`) ? [] : text));
  const isKept = (text: string): boolean => moved.some((each) => each.includes(text));
  const met = objectKinds
    .flatMap((kind) => getObjects(before, kind))
    .flatMap((object) => {
      const now = present.get(object.id);
      const [old, theirs] = [before, after].map((model) => findOrigin(model, object));
      return now && old && theirs && old !== theirs ? listMet({ object, now, old, theirs, before, after, isKept }) : [];
    });
  const nameProperty = ({ item, key }: Met): string =>
    getConfigStructureByItemAndCategory({ target, item, category: 'field' }).find(
      ({ fieldKeyword }) => fieldKeyword === key,
    )?.fieldName ?? key;
  const kept = met.flatMap((each) =>
    each.theirs === undefined
      ? []
      : getText('POLYGLOT___BOTH_CHANGED', {
          place: each.place,
          property: nameProperty(each),
          ours: String(each.ours),
          theirs: String(each.theirs),
        }),
  );
  const notes = Map.groupBy(
    met.filter(({ theirs }) => theirs === undefined),
    ({ place }) => place,
  );
  const lost = [...notes].map(([place, own]) => `${place}: ${own.map(({ ours }) => `"${String(ours)}"`).join(', ')}`);

  return [
    ...(kept.length > 0 ? [[getText('POLYGLOT___KEPT_AS_HERE'), ...kept].join('\n')] : []),
    ...(lost.length > 0 ? [[getText('POLYGLOT___NOTED_FIELDS_GONE'), ...lost].join('\n')] : []),
  ];
};

interface Met {
  /** "customers.home.street" */
  readonly place: string;
  readonly item: TreeItem;
  readonly key: string;
  readonly ours: unknown;
  /** Nothing where the field is gone. */
  readonly theirs?: unknown;
}

const findOrigin = ({ vodaravoDefinitions }: Model, object: TreeItem): Definition | undefined =>
  indexById(vodaravoDefinitions?.properties).get(getOriginId(object) ?? '');

interface UpdatedObject {
  readonly object: TreeItem;
  readonly now: TreeItem;
  readonly old: Definition;
  readonly theirs: Definition;
  readonly before: Model;
  readonly after: Model;
  readonly isKept: (text: string) => boolean;
}

const listMet = ({ object, now, old, theirs, before, after, isKept }: UpdatedObject): readonly Met[] => {
  // Their other values name other objects, or follow from them.
  const own = compare(pick(object, [...nameKeys, ...noteKeys]), { place: getName(now), now, old, theirs });
  if (!object.referenceDiff) return own;

  const shownNow = indexFields(resolveEntityReferenceDiff({ model: after, reference: now }) ?? now);
  const [fields, theirFields] = [old, theirs].map((definition) => indexFields(definition));
  const ofFields = listDifferences(object.referenceDiff).flatMap((difference): readonly Met[] => {
    const { id } = difference;
    const field = fields?.get(id)?.field;
    const place = describePlace(before, object, { id });
    const theirField = theirFields?.get(id)?.field;
    const now = shownNow.get(id)?.field;
    if (field && theirField && now) return compare(difference, { place, now, old: field, theirs: theirField });
    if (!field || theirField || now) return [];
    return listNotes(difference).flatMap((ours) => (isKept(ours) ? [] : { place, item: field, key: '', ours }));
  });
  return [...own, ...ofFields];
};

const listAllNotes = (model: Model): readonly (readonly [id: Id, text: string])[] =>
  objectKinds.flatMap((kind) =>
    getObjects(model, kind).flatMap(({ referenceDiff }) =>
      listDifferences(referenceDiff).flatMap((each) => listNotes(each).map((text) => [each.id, text] as const)),
    ),
  );

/** What people have noted on a field. */
const listNotes = (difference: Difference): readonly string[] =>
  [...noteKeys, 'refDescription'].flatMap((key) => textOf(getProperty(difference, key)) || []);

const compare = (
  own: object,
  { place, now, old, theirs }: Readonly<Record<'now' | 'old' | 'theirs', TreeItem>> & Pick<Met, 'place'>,
): readonly Met[] =>
  Object.entries(own).flatMap(([key, value]): readonly Met[] => {
    const ours = value || '';
    const [before, after, present] = [old, theirs, now].map((each) => getProperty(each, key) || '');
    const isPlain = [ours, after].every((each) => typeof each !== 'object') && !keysOfLink.has(key);
    const isMet = isPlain && new Set([ours, before, after]).size === 3;
    return isMet && present === ours ? [{ place, item: now, key, ours, theirs: after }] : [];
  });

const keysOfLink: ReadonlySet<string> = new Set(['id', 'ref', '$ref', 'refType', 'referenceDiffDeleted']);

type Difference = ReferenceDiff & { readonly id: Id };

/** What differs below a reference, without the fields that only this has. */
const listDifferences = (difference: ReferenceDiff = {}): readonly Difference[] =>
  [...(difference.properties ?? []), ...(difference.definitions?.properties ?? [])].flatMap((entry) =>
    isAddedInReference(entry) ? [] : [entry as Difference, ...listDifferences(entry as ReferenceDiff)],
  );
