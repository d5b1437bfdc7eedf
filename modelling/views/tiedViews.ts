import { checkDependency } from '../../config/descriptors/checkDependency.ts';
import { getViewLevel } from '../../config/levels/levelConfigs.ts';
import type { Entity } from '../../model/entity.ts';
import { indexById } from '../../model/indexById.ts';
import type { View } from '../../model/view.ts';
import type { ModelOfTarget } from '../edits/modelOfTarget.ts';

/** The entity that a view must share its container with. Some databases keep a view beside the entity that it shows. */
export const findTyingSource = ({ target, model }: ModelOfTarget, view: View): Entity | undefined => {
  const source = indexById(model.collections).get(view.viewOn ?? '');
  if (!source) return undefined;

  const condition = getViewLevel(target)[0]?.structure.find(
    ({ fieldKeyword }) => fieldKeyword === 'bucketId',
  )?.disabledOnCondition;
  return condition && checkDependency({ condition, item: view }) ? source : undefined;
};
