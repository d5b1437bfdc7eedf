import { checkDependency } from '../../config/descriptors/checkDependency.ts';
import type { EntityIcon, TargetConfigs } from '../../config/target.ts';
import { isList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import type { Holder } from './fieldRows.ts';

interface IconQuestion {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly entity: Holder;
}

/** Returns the target's icon for an entity, which is the first one whose condition holds. Most targets have none. */
export const findEntityIcon = ({ target, model, entity }: IconQuestion): EntityIcon | undefined => {
  const { entityIcon } = target.centralPaneConfigJSON.generalCentralPaneConfig ?? {};
  if (!entityIcon) return undefined;

  const icons: readonly EntityIcon[] = isList(entityIcon) ? entityIcon : [entityIcon];
  const context = { target, model, root: entity };
  return icons.find(
    ({ dependency }) => !dependency || checkDependency({ condition: dependency, item: entity, context }),
  );
};
