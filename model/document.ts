import type { ErdLayout } from './layout.ts';
import type { Model } from './model.ts';

/**
 * What the person works on, what a file holds and what undo brings back: the model and the layout of its diagrams.
 * Both are compared by reference: what is the same object is unchanged.
 */
export interface Document {
  readonly model: Model;
  readonly layout: ErdLayout;
}
