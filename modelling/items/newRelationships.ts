import type { DependencyContext } from '../../config/descriptors/checkDependency.ts';
import {
  generateIdForStructureInputs,
  getChildPropertiesDefaultValues,
} from '../../config/descriptors/childDefaults.ts';
import { getConfigByFieldKeywords } from '../../config/descriptors/filterConfig.ts';
import { getPropertyConfig } from '../../config/descriptors/search.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getNewGuid, type Id } from '../../model/ids.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import { isRecord } from '../../model/objects.ts';
import { type RelationshipRecord, relationshipTypes } from '../../model/relationship.ts';
import { spreadCustomProperties } from '../relationships/customProperties.ts';
import { hasRelationshipLevels } from '../relationships/rules.ts';
import { getEntityModelConfig, getStructuredDefaults, type Values } from './defaults.ts';
import { getCheckedName } from '../names/uniqueNames.ts';

export const newRelationshipName = 'New Relationship';

const template = {
  name: newRelationshipName,
  relationshipType: relationshipTypes.foreignKey,
  parentField: [],
  childField: [],
  parentCardinality: '1',
  childCardinality: '0..n',
  isActivated: true,
} satisfies Partial<RelationshipRecord>;

/** A new relationship. It keeps the name that it is given; without one it gets a name that none of the others has. */
export const getRelationship = ({
  target,
  data = {},
  relationships,
}: {
  readonly target: TargetConfigs;
  readonly data?: Partial<RelationshipRecord>;
  readonly relationships?: readonly RelationshipRecord[];
}): RelationshipRecord => {
  const { id = getNewGuid(), name, level = hasRelationshipLevels(target) ? 'field' : undefined } = data;
  const values: Values & { readonly name: string } = {
    ...template,
    ...getEntityModelConfig(target, 'relationship', data),
  };

  return spreadCustomProperties(target, {
    ...values,
    ...data,
    id,
    name: name ?? getCheckedName({ name: values.name, fieldKeyword: 'name', siblings: relationships }),
    ...(level && { level }),
  });
};

/**
 * A new value of a block property, such as the style of a relationship's line.
 * @param path keywords of the groups and blocks around it
 */
export const getBlockItem = ({
  target,
  category,
  fieldKeyword,
  path = [],
  entity = {},
  id = getNewGuid(),
  data,
  context,
}: {
  readonly target: TargetConfigs;
  readonly category: ItemCategory;
  readonly fieldKeyword: string;
  readonly path?: readonly string[];
  /** The item that the block belongs to. */
  readonly entity?: { readonly type?: string; readonly childType?: string };
  readonly id?: Id;
  readonly data?: Values;
  readonly context?: DependencyContext;
}): { readonly id: Id } & Values => {
  const descriptors = getConfigStructureByItemAndCategory({ target, item: entity, category });
  const keywords = [...path, fieldKeyword];
  // Several properties may share a keyword. The condition of one inside a row is checked against that row.
  const { structure = [], defaultValue } =
    getConfigByFieldKeywords({ descriptors, item: entity, context: { target, ...context } }, keywords) ??
    getPropertyConfig(descriptors, keywords) ??
    {};
  const preset = getChildPropertiesDefaultValues({ propertyConfig: { structure }, entity, additionalData: context });
  const { ofKind, ofLevel } = getStructuredDefaults({ target, category, keywords, item: entity });
  const item = { ...ofKind, ...preset, ...(isRecord(defaultValue) && defaultValue), ...ofLevel, ...data, id };

  return generateIdForStructureInputs({ item, structure });
};
