import { checkIfNestedLayoutChangeEnabled, checkNestingFeature } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { ErdLayout } from '../../model/layout.ts';

export type NestedLayout = NonNullable<ErdLayout['nestedCollectionsLayout']>;

/** How entities stand to those that they are nested in. */
export interface TreeLook {
  readonly nestedLayout?: NestedLayout | undefined;
  /** Whether there are lines to subclasses, which need room for a symbol and a fork. */
  readonly hasSubclasses?: boolean;
}

export const getTreeLook = (target: TargetConfigs, layout: ErdLayout): TreeLook => ({
  nestedLayout: getNestedLayout(target, layout),
  hasSubclasses: checkNestingFeature(target, 'subclassRelationships'),
});

/** Only entities that can have no children of their own are stacked. */
export const getNestedLayout = (target: TargetConfigs, { nestedCollectionsLayout: chosen }: ErdLayout): NestedLayout =>
  chosen && (chosen === 'vertical' || checkIfNestedLayoutChangeEnabled(target)) ? chosen : 'horizontal';

/** Whether a nested entity stands in one column with its siblings, hanging on the first of them. */
export const isStacked = (entity: Entity | undefined, layout: NestedLayout | undefined): boolean =>
  !entity?.childCollection?.length &&
  (layout === 'stacked' || (layout === 'stackedEmpty' && !entity?.properties?.length));
