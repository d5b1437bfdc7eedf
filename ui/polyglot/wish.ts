import type { ErdLayout } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import type { UpdateRequest } from '../../modelling/polyglot/updating/plan.ts';

/** A polyglot model in the terms of the open one, and what is wanted of it. */
export interface Wish extends Pick<
  UpdateRequest,
  'source' | 'chosen' | 'skipped' | 'kept' | 'restored' | 'laterLinks'
> {
  /** The polyglot model as its file has it. */
  readonly polyglotModel: Model;
  /** The layout of the polyglot model. */
  readonly layout: ErdLayout;
  /** What is taken becomes the model's own, and no link stays. */
  readonly isIndependent?: boolean;
  /** What an API target has for each entity. */
  readonly template?: Model | undefined;
}
