import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';

/** The state of creating one document. */
export interface Sampling {
  readonly target: TargetConfigs;
  readonly model: Model;
  /** The entity of the document. */
  readonly root: TreeItem;
  /** The number of the document among several. */
  readonly place: number;
  readonly spent: Spent;
  /** The value of a fake-data function. Nothing if it has none, or none yet. */
  readonly getFake: (fakerFunction: string) => unknown;
}

/**
 * The effort for a document so far. A model from elsewhere may describe an endless one, and the window waits for it.
 */
export interface Spent {
  /** The number of fields, counted each time that one is read. */
  fields: number;
  /** The number of characters in its texts. */
  letters: number;
  /** The number of steps in its patterns. */
  steps: number;
}

/** Whether the document is so large that no more definitions are followed, and no more arrays filled. */
export const isExhausted = ({ spent }: Sampling): boolean => spent.fields > 20_000 || spent.letters > 1_000_000;

/** A field in one document: without references and choices. */
export interface EffectiveField {
  readonly field: TreeItem;
  /** The definitions on the way to its children. */
  readonly entered: readonly TreeItem[];
  /** Whether it can't have a value, because it is forbidden, or inside of its own definition, or too deep. */
  readonly isCut: boolean;
  /** The alternatives that the document must not match. */
  readonly avoided: readonly TreeItem[];
  readonly conditions: readonly Condition[];
}

/** An "if" with its branches, or a schema that applies if a name is present. */
export type Condition = ({ readonly conditional: Field } | { readonly name: string; readonly schema: unknown }) & {
  /** The definitions that contain it. */
  readonly entered: readonly TreeItem[];
};
