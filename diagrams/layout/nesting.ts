import { checkIfNestedLayoutChangeEnabled, checkNestingFeature } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { ErdLayout } from '../../model/layout.ts';

export type NestedLayout = NonNullable<ErdLayout['nestedCollectionsLayout']>;

/** The arrangement of nested entities. */
export interface TreeLook {
  readonly nestedLayout?: NestedLayout | undefined;
  /** Whether there are lines to subclasses, which need room for a symbol and a fork. */
  readonly hasSubclasses?: boolean;
}

export const getTreeLook = (target: TargetConfigs, layout: ErdLayout): TreeLook => ({
  nestedLayout: getNestedLayout(target, layout),
  hasSubclasses: checkNestingFeature(target, 'subclassRelationships'),
});

/** Returns the arrangement of an entity's children. They are only stacked if they can't have children themselves. */
export const getNestedLayout = (target: TargetConfigs, { nestedCollectionsLayout: chosen }: ErdLayout): NestedLayout =>
  chosen && (chosen === 'vertical' || checkIfNestedLayoutChangeEnabled(target)) ? chosen : 'horizontal';

/** Returns the outermost entity that contains this one, among those that a diagram shows. */
export const findRoot = (entities: readonly Entity[], id: Id, isShown: (id: Id) => boolean): Id => {
  const passed = new Set([id]);
  for (const each of passed) {
    const { parentCollection } = indexById(entities).get(each) ?? {};
    if (parentCollection && isShown(parentCollection)) passed.add(parentCollection);
  }
  return [...passed].at(-1) ?? id;
};

/** Whether a nested entity is in one column with its siblings, and only the first of them has a line to the parent. */
export const isStacked = (entity: Entity | undefined, layout: NestedLayout | undefined): boolean =>
  !entity?.childCollection?.length &&
  (layout === 'stacked' || (layout === 'stackedEmpty' && !entity?.properties?.length));
