/*
 * Builds new models, entities, containers and views from the defaults of a target. Each builder
 * gets its values from getNewValues, which lays the caller's data over the defaults, and then adds
 * the properties that each such item needs. The order of the spreads decides what can be
 * overridden: properties before the values are fallbacks, those after them are fixed. The builders
 * return the new item and leave it to the caller to put it into a model.
 */
import { generateIdForStructureInputs } from '../../config/descriptors/childDefaults.ts';
import { filterConfig } from '../../config/descriptors/filterConfig.ts';
import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import { getSnippet } from '../../config/registry/snippets.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { Container } from '../../model/container.ts';
import type { Entity } from '../../model/entity.ts';
import type { Definitions } from '../../model/field.ts';
import { getNewGuid, type Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { textOf } from '../../model/objects.ts';
import type { View } from '../../model/view.ts';
import { getEntityModelConfig, type Values } from './defaults.ts';
import { getPluginInformation } from '../../config/plugins/pluginInformation.ts';
import { getCheckedName } from '../names/uniqueNames.ts';
import { getFieldByProperties } from './templateFields.ts';

/** A model without anything in it. */
export const getEmptyModel = (target: TargetConfigs): Model => {
  const pluginInformation = getPluginInformation(target);

  // Only modelName can be replaced by a default. The id, the target and the empty lists come after
  // the values, so that a new model starts empty whatever its defaults contain.
  return {
    modelName: '',
    ...getNewValues('model', { target }),
    id: getNewGuid(),
    appTarget: target.target.link,
    ...(pluginInformation && { isCreatedByPlugin: true, pluginInformation }),
    buckets: [],
    collections: [],
    views: [],
    relationships: [],
    graphConnections: [],
    diagramViews: [],
    decorativeSymbols: [],
    definitions: getEmptyDefinitions(),
    externalDefinitions: getEmptyDefinitions(),
    vodaravoDefinitions: getEmptyDefinitions(),
  };
};

/**
 * The default id is evaluated on each call, so the three blocks of a new model get separate ids.
 */
export const getEmptyDefinitions = (id: Id = getNewGuid()): Definitions => ({
  id,
  type: 'definitions',
  properties: [],
});

interface NewItem<Sibling> {
  readonly target: TargetConfigs;
  /** A new id is made when this is left out. */
  readonly id?: Id;
  /** Siblings whose names the new item must not have. */
  readonly siblings?: readonly Sibling[];
  /** Values that take precedence over all defaults. */
  readonly data?: Values;
  /** The model that the item will be in: some defaults depend on its version. */
  readonly model?: Model | undefined;
}

export interface NewEntity extends NewItem<Entity> {
  /** Some targets have other defaults for nested entities. */
  readonly isNested?: boolean | undefined;
}

export const getNewEntity = (entity: NewEntity): Entity => {
  const { target, id = getNewGuid(), siblings, data, model } = entity;
  // Defaults for nested entities are passed on as data, so they win over those of a collection,
  // while the caller's own data wins over both.
  const ofChild = entity.isNested ? getEntityModelConfig(target, 'nestedCollection', data, { model }) : undefined;
  // The snippet only names the templates for the first fields. It is taken out here so that it
  // isn't stored in the entity.
  const { snippet, ...values } = getNewValues('collection', { target, data: { ...ofChild, ...data }, model });
  const templates = typeof snippet === 'string' ? getSnippet(target, snippet).properties : undefined;

  // Values may replace the type and isActivated. The name, properties and definitions come last,
  // so those in data don't reach the entity directly: the name is checked first, and the other two
  // are made here.
  return {
    id,
    type: 'object',
    isActivated: true,
    ...values,
    collectionName: getObjectName({ target, values, siblings }),
    properties: getFieldByProperties({ target, templates, parent: { id, ...values }, context: { target } }),
    definitions: getEmptyDefinitions(),
  };
};

/** An entity without the target's defaults, for content that sets everything itself. */
export const getEmptyEntity = (): Entity => ({
  id: getNewGuid(),
  type: 'object',
  collectionName: '',
  properties: [],
  definitions: getEmptyDefinitions(),
});

export const getNewContainer = ({ id = getNewGuid(), siblings, ...given }: NewItem<Container>): Container => {
  const values = getNewValues('bucket', given);
  const name = getCheckedName({ name: textOf(values['name']) ?? '', fieldKeyword: 'name', siblings });

  // The checked name has to follow the values, which still hold the unchecked one. A container
  // starts without collections, even if data lists some.
  return { id, isActivated: true, ...values, name, collectionIds: [] };
};

export const getView = ({ id = getNewGuid(), siblings, ...given }: NewItem<View>): View => {
  // The target is read from the rest object instead of the parameter list, because getNewValues
  // needs it in there, too.
  const { target } = given;
  const values = getNewValues('view', given);
  // The target's text is used only if neither data nor the defaults have a name.
  const wanted = textOf(values['name']) ?? getTargetText(target, 'NEW___VIEW_NAME');
  const name = getCheckedName({ name: wanted, fieldKeyword: 'name', siblings });

  // Unlike the name, viewOn, pipeline and properties are fallbacks that defaults and data can
  // replace.
  return { id, isActivated: true, viewOn: '', pipeline: '', properties: [], ...values, name };
};

/** How the name of an entity is entered: some targets let a person type it, others offer a list. */
export const getNamePropertyConfig = (target: TargetConfigs, entity: object): PropertyDescriptor | undefined =>
  filterConfig({
    descriptors: getConfigStructureByItemAndCategory({ target, item: {}, category: 'collection' }).filter(
      ({ fieldKeyword }) => fieldKeyword === 'collectionName',
    ),
    item: entity,
    context: { target },
  })[0];

/**
 * Needs the merged values, not just the caller's data, since the descriptor of the name may depend
 * on other properties of the entity.
 */
const getObjectName = ({
  target,
  values,
  siblings,
}: {
  readonly target: TargetConfigs;
  readonly values: Values;
  readonly siblings: readonly Entity[] | undefined;
}): string => {
  const name = textOf(values['collectionName']) ?? '';
  // Names that are chosen from a list may stand several times.
  const isChosen = getNamePropertyConfig(target, values)?.fieldType === 'select';

  // With a sibling of the same name, a chosen 'get' stays 'get', while a typed 'New Collection'
  // becomes 'New Collection_1'.
  return isChosen ? name : getCheckedName({ name, fieldKeyword: 'collectionName', siblings });
};

/**
 * The data is used twice: defaults can depend on it, and it is then spread over them so that given
 * values win. Rows inside structured properties get their ids last, when defaults and data are
 * already together.
 */
const getNewValues = (
  kind: 'model' | 'bucket' | 'collection' | 'view',
  { target, data, model }: Pick<NewItem<unknown>, 'target' | 'data' | 'model'>,
): Values =>
  generateIdForStructureInputs({
    item: { ...getEntityModelConfig(target, kind, data, { model }), ...data },
    structure: getConfigStructureByItemAndCategory({ target, item: {}, category: kind }),
  });
