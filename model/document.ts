import type { ErdLayout } from './layout.ts';
import type { Model } from './model.ts';

/**
 * What the person works on, what a file holds and what undo brings back: the model and the layout of its diagrams. Both
 * are compared by reference: as long as an object is the same, nothing in it has changed.
 */
export interface Document {
  readonly model: Model;
  readonly layout: ErdLayout;
}
