import { isEqual } from '../../common/records.ts';
import type { Document } from '../../model/document.ts';
import type { Id } from '../../model/ids.ts';
import type { ErdLayout } from '../../model/layout.ts';
import { omit, pick, withChanges } from '../../model/objects.ts';
import type { SelectionState } from './selection.ts';
import type { WindowState } from './state.ts';

/** A state that undo can go back to: the document, what was selected in it then, and which page was in front. */
export interface Moment extends Document {
  readonly selection: SelectionState;
  readonly page: PageInFront;
}

/** A page of an object with a tab, or of the model. */
export interface PageInFront {
  readonly id?: Id;
  readonly page: string;
}

const getPageInFront = ({ centralPane: { id, bottomTabs } }: WindowState): PageInFront =>
  id === undefined ? { page: bottomTabs.model } : { id, page: bottomTabs.objects[id] ?? 'schema' };

/** Parts of the layout that only say what is folded, selected or waiting to be measured. Changing them is no edit. */
const momentary: ReadonlySet<string> = new Set([
  'activeRelationship',
  'collapsedNodes',
  'dtDiagram',
  'selectedRelationshipIds',
  'selectedCollections',
  'expandCollections',
  'expandWidth',
  'expandHeight',
  'relationshipUpdateDisabled',
]);

export const isSameDocument = (left: Document, right: Document): boolean =>
  left.model === right.model && (left.layout === right.layout || isSameLayout(left.layout, right.layout));

const isSameLayout = (left: ErdLayout, right: ErdLayout): boolean =>
  [...new Set([...Object.keys(left), ...Object.keys(right)])].every(
    (key) => momentary.has(key) || left[key] === right[key],
  );

/** Gives back what an edit has made anew without changing it. If that is all, nothing has to be measured, either. */
export const keepEqualParts = (before: Document, { model, layout }: Document): Document => {
  const kept = {
    model: isEqual(before.model, model) ? before.model : model,
    layout: Object.keys(layout).reduce((parts, key) => {
      const part = before.layout[key];
      return isEqual(part, layout[key]) ? withChanges(parts, { [key]: part }) : parts;
    }, layout),
  };
  const waiting = ['expandCollections'] as const;
  return isSameDocument(before, kept)
    ? { ...kept, layout: { ...omit(kept.layout, waiting), ...pick(before.layout, waiting) } }
    : kept;
};

export const getDocument = ({ mainModel, layout }: WindowState): Document => ({ model: mainModel, layout });

export const getMoment = (state: WindowState): Moment => ({
  ...getDocument(state),
  selection: state.selection,
  page: getPageInFront(state),
});
