import type { Document } from '../../model/document.ts';
import type { ErdLayout } from '../../model/layout.ts';
import type { SelectionState } from './selection.ts';
import type { WindowState } from './state.ts';

/** A state that undo can go back to: the document, and what was selected in it then. */
export interface Moment extends Document {
  readonly selection: SelectionState;
}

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

export const getDocument = ({ mainModel, layout }: WindowState): Document => ({ model: mainModel, layout });

export const getMoment = (state: WindowState): Moment => ({ ...getDocument(state), selection: state.selection });
