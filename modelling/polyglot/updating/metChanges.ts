/*
 * Turns the outcome of an update into messages for people, by comparing the model before it with
 * the one after. Values come from compareOwnValues and keys from findMetKey; both are worded the
 * same way, with place, property and the values of the two sides. Lines are gathered below a
 * heading, and a heading without lines is left out. Objects that an update has held back are
 * described separately, from the request alone.
 */
import { shortenList } from '../../../common/shortenList.ts';
import { getText, type TextKey } from '../../../config/texts/getText.ts';
import { indexById } from '../../../model/indexById.ts';
import type { TreeItem } from '../../../model/field.ts';
import type { ItemCategory } from '../../../model/itemKinds.ts';
import type { Model } from '../../../model/model.ts';
import { getProperty, isBlank } from '../../../model/objects.ts';
import { noteKeys } from '../../../model/propertyRoles.ts';
import { getName } from '../../items/idToNames.ts';
import { getPropertyName, writeValue } from '../../references/differenceTexts.ts';
import { getObjects, getOriginId, objectKinds } from '../links.ts';
import { describePlace } from './lostWork.ts';
import { findMetKey } from './markOwnKeys.ts';
import { compareOwnValues, type OwnValue } from './ownValues.ts';
import { findHeldBack, type UpdateRequest } from './plan.ts';

export interface MetChanges {
  /** What was said of objects that are gone. Whoever has let them go is told as well. */
  readonly letGo: readonly string[];
  /** What a window has shown before the update was made. */
  readonly met: readonly string[];
}

/**
 * Describes where an update has met a team's work: values that both sides have changed, which stay as they are here, and
 * all that was said of what is gone.
 */
export const describeMetChanges = ({ target, model: before }: UpdateRequest, after: Model): MetChanges => {
  // Lost values belong to something that is gone, and the others were changed on both sides and
  // stay as they are here.
  const { lost, both } = compareOwnValues(before, after);
  // A path of one id means the object itself, which goes by its name. Longer paths lead to
  // something within it, whose place is looked up in the model before the update, as it may be
  // gone afterwards.
  const describe = (each: OwnValue) => ({
    place: each.path.length > 1 ? describePlace(before, each.object, each.item) : getName(each.object),
    property: getPropertyName(target, { ...each, category: getCategory(each) }),
    ours: writeValue(each.value),
  });
  // Values of one place share a line, so two notes on a column give the form: customers.fax:
  // Description "Ours", followed by a comma and the next property.
  const listLines = (values: readonly OwnValue[]): readonly string[] =>
    [...Map.groupBy(values.map(describe), ({ place }) => place)].map(
      ([place, own]) => `${place}: ${own.map(({ property, ours }) => `${property} "${ours}"`).join(', ')}`,
    );
  const present = indexById(objectKinds.flatMap((kind) => getObjects(after, kind)));
  // A lost value counts as a field's if its object is still there after the update. Otherwise the
  // whole object has gone, and the value goes to letGo instead of met.
  const { objects = [], fields = [] } = Object.groupBy(lost, ({ object }) =>
    present.has(object.id) ? 'fields' : 'objects',
  );
  // Relationships without an origin were drawn here. They are listed from the model before, even
  // if nothing was said of them, so that their loss doesn't go unnoticed.
  const drawn = (before.relationships ?? []).filter((each) => !getOriginId(each) && !present.has(each.id));
  const listDrawn = (item: TreeItem): readonly string[] => {
    const notes = noteKeys.flatMap((key): OwnValue | readonly OwnValue[] => {
      const value = getProperty(item, key);
      return isBlank(value) ? [] : { object: item, kind: 'relationship', item, path: [item.id], key, value };
    });
    // Without notes the name alone is the line.
    return notes.length > 0 ? listLines(notes) : [getName(item)];
  };

  return {
    letGo: listBelow('POLYGLOT___OWN_VALUES_GONE', [
      ...listLines(objects),
      ...drawn.flatMap((each) => listDrawn(each as TreeItem)),
    ]),
    met: [
      ...listBelow('POLYGLOT___KEPT_AS_HERE', [
        ...both.map((each) =>
          getText('POLYGLOT___BOTH_CHANGED', { ...describe(each), theirs: writeValue(each.theirs) }),
        ),
        ...(after.collections ?? []).flatMap((table) => {
          // A key is one value of the table, so it is compared as a whole and reported once, not
          // column by column.
          const key = findMetKey(before, after, table);
          const [item] = key?.theirs ?? [];
          // If the source has no key any more, there are no columns to set against ours, and
          // nothing is said.
          if (!key || !item) return [];
          // Ours is empty text if the key was taken away here while the source chose another one.
          const [ours = '', theirs = ''] = [key.ours, key.theirs].map((columns) => columns.map(getName).join(', '));
          // The first column of their key only serves to find the label of the property.
          const property = getPropertyName(target, { item, category: 'field', key: 'primaryKey' });
          return getText('POLYGLOT___BOTH_CHANGED', { place: getName(table), property, ours, theirs });
        }),
      ]),
      ...listBelow('POLYGLOT___OWN_VALUES_GONE', listLines(fields)),
    ],
  };
};

/** Names the objects that a person has left as they are, where the source has changes for them. */
export const describeHeldBack = (request: UpdateRequest): readonly string[] => {
  const ids = findHeldBack(request);
  // The ids are those of origins, so objects are matched by the origin they are linked to and not
  // by their own id.
  const names = objectKinds.flatMap((kind) =>
    getObjects(request.model, kind).flatMap((object) => (ids.has(getOriginId(object) ?? '') ? getName(object) : [])),
  );
  return names.length > 0 ? [getText('POLYGLOT___LEFT_AS_IT_IS', { names: shortenList(names).join(', ') })] : [];
};

/**
 * Gives one message of several lines or none, so callers can spread the result without a check.
 */
const listBelow = (heading: TextKey, lines: readonly string[]): readonly string[] =>
  lines.length > 0 ? [[getText(heading), ...lines].join('\n')] : [];

/**
 * The category decides how a property is labelled. Anything below an object is a field, and a
 * definition is itself labelled as one.
 */
const getCategory = ({ kind, path }: OwnValue): ItemCategory =>
  path.length > 1 || kind === 'modelDefinition' ? 'field' : kind;
