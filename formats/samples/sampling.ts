import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';

/** One document while it is made. */
export interface Sampling {
  readonly target: TargetConfigs;
  readonly model: Model;
  /** The entity that it is of. */
  readonly root: TreeItem;
  /** Which one of several it is. */
  readonly place: number;
  readonly spent: Spent;
  /** The value of a fake-data function. Nothing when it has none, or none yet. */
  readonly getFake: (fakerFunction: string) => unknown;
}

/** What a document has cost so far. A stranger's model may describe one without end, and the window waits for it. */
export interface Spent {
  /** Each as often as it was looked at. */
  fields: number;
  /** Of its texts. */
  letters: number;
  /** Through its patterns. */
  steps: number;
}

/** Whether the document has grown so large that no more definitions are entered, and no more arrays filled. */
export const isExhausted = ({ spent }: Sampling): boolean => spent.fields > 20_000 || spent.letters > 1_000_000;

/** A field as one document has it: without references and choices. */
export interface EffectiveField {
  readonly field: TreeItem;
  /** The definitions that the way to its children leads through. */
  readonly entered: readonly TreeItem[];
  /** It can have no value: it is forbidden, or stands inside of its own definition, or of too many. */
  readonly isCut: boolean;
  /** The alternatives that the document must not be of. */
  readonly avoided: readonly TreeItem[];
  readonly conditions: readonly Condition[];
}

/** An "if" with its branches, or a schema that holds when a name is there. */
export type Condition = ({ readonly conditional: Field } | { readonly name: string; readonly schema: unknown }) & {
  /** The definitions that it stands in. */
  readonly entered: readonly TreeItem[];
};
