import type { Model } from '../../model/model.ts';
import type { ErdLayout } from '../diagrams/layout/record.ts';
import type { SelectionState } from '../editing/selection/selection.ts';
import type { WindowState } from './state.ts';

/**
 * What the person works on, what a file holds and what undo brings back: the model and the layout of its diagrams.
 * Both are compared by reference: what is the same object is unchanged.
 */
export interface Document {
  readonly model: Model;
  readonly layout: ErdLayout;
}

/** A state that undo can go back to: the document, and what was selected in it then. */
export interface Moment extends Document {
  readonly selection: SelectionState;
}

/** Parts of the layout that only say what is folded, selected or waiting to be measured. Changing them is no edit. */
const momentary: ReadonlySet<string> = new Set([
  'activeRelationship',
  'collapsedNodes',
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

export const getDocument = ({ mainModel, layout }: WindowState): Document => ({ model: mainModel, layout });

export const getMoment = (state: WindowState): Moment => ({ ...getDocument(state), selection: state.selection });
