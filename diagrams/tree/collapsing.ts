import { checkStrictlyFeatureByPath } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { isStructureType } from '../../modelling/fieldTypes/fieldTypes.ts';
import { beginsWith, isSamePath } from '../../modelling/itemPaths.ts';
import { findRootBranch, getPathKey, type Branch } from './branches.ts';

/** The paths of the collapsed nodes of all trees of a model. */
export type CollapsedNodes = readonly IdPath[];

export const addCollapsedNodes = (collapsed: CollapsedNodes, paths: readonly IdPath[]): CollapsedNodes => {
  const known = new Set(collapsed.map(getPathKey));
  const added = paths.filter((path) => !known.has(getPathKey(path)));
  return added.length > 0 ? [...collapsed, ...added] : collapsed;
};

/** Expands an item, but not its children. */
export const expandOneLevel = (collapsed: CollapsedNodes, branch: Branch): CollapsedNodes =>
  addCollapsedNodes(
    drop(collapsed, (path) => isSamePath(path, branch.path)),
    getCollapsible(branch.getChildren?.()),
  );

export const expandBelow = (collapsed: CollapsedNodes, paths: readonly IdPath[]): CollapsedNodes =>
  drop(collapsed, (each) => paths.some((path) => beginsWith(each, path)));

/** Expands all items above this one. The path of a reference may end with the id of its definition. */
export const expandAbove = (collapsed: CollapsedNodes, path: IdPath): CollapsedNodes =>
  drop(collapsed, (each) => each.length < path.length && beginsWith(path, each));

const drop = (collapsed: CollapsedNodes, isDropped: (path: IdPath) => boolean): CollapsedNodes =>
  collapsed.some(isDropped) ? collapsed.filter((path) => !isDropped(path)) : collapsed;

const getCollapsible = (branches: readonly Branch[] = []): readonly IdPath[] =>
  branches.filter(({ getChildren }) => getChildren).map(({ path }) => path);

const mostOpenDefinitions = 200;

interface FirstShowing {
  readonly target: TargetConfigs;
  readonly model: Model;
  /** The path of the tree's root. */
  readonly path: IdPath;
}

/**
 * Collapses the first level of a tree before it is first shown, if the target wants that or if there are very many
 * definitions. Nothing changes if a part of the tree is collapsed already.
 */
export const collapseAtFirst = (collapsed: CollapsedNodes, { target, model, path }: FirstShowing): CollapsedNodes => {
  const isOfDefinitions = path.length > 1 && path[1] === model.definitions?.id;
  const isOfEntity = path.length === 1 && Boolean(model.collections?.some(({ id }) => id === path[0]));
  const isKnown = collapsed.some((each) => (isOfDefinitions ? each[1] === path[1] : each[0] === path[0]));
  if (isKnown || !(isOfDefinitions || isOfEntity)) return collapsed;

  const children = findRootBranch(model, path)?.getChildren?.() ?? [];
  // If a target has groups of definitions, these groups stay expanded.
  const members = children.flatMap((child) =>
    isOfDefinitions && isStructureType(child.item) ? (child.getChildren?.() ?? []) : [child],
  );
  const flag = isOfDefinitions ? 'modelDefinitions' : 'entityDTD';
  const isWanted =
    checkStrictlyFeatureByPath(target, 'collapseEntityAttributesInRE') === true ||
    checkStrictlyFeatureByPath(target, `collapseEntityAttributesInRE.${flag}`) === true ||
    (isOfDefinitions && members.length > mostOpenDefinitions);

  return isWanted ? addCollapsedNodes(collapsed, getCollapsible(members)) : collapsed;
};
