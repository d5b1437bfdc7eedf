import type { ContainerLevelKey } from '../../config/descriptors/levelConfig.ts';
import { getContainerLevel } from '../../config/levels/levelConfigs.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { Container } from '../../model/container.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import { mapList } from '../../model/lists.ts';
import { getProperty, textOf } from '../../model/objects.ts';
import { getDefaultType } from '../fieldTypes/fieldTypes.ts';
import { getField, getFieldByType, getPatternField } from '../items/newFields.ts';

/** A key that the container gives to all its entities, with properties that only a plugin sets. */
export interface ContainerKeyConfig extends ContainerLevelKey {
  readonly hasERDDivider?: boolean;
  /** Whether the key is a pattern, so that each entity names its field itself. */
  readonly entityType?: boolean;
  /** Whether the entity's own fields stand below the key. */
  readonly propertiesRoot?: boolean;
}

export const getContainerLevelKeyConfig = (target: TargetConfigs): readonly ContainerKeyConfig[] =>
  getContainerLevel(target)[0]?.containerLevelKeys ?? [];

/** Adds the key fields that the container demands to an entity, in front of its own fields. */
export const addContainerKeysToEntity = ({
  target,
  entity,
  container,
  isRead = false,
}: {
  readonly target: TargetConfigs;
  readonly entity: Entity;
  readonly container: Container;
  /** Whether a source has told which fields its documents have. */
  readonly isRead?: boolean;
}): Entity => {
  let fields = entity.properties ?? [];
  const keys: Field[] = [];
  for (const key of getContainerLevelKeyConfig(target)) {
    const name = textOf(getProperty(container, `${key.fieldKeyword}Name`));
    if (!name) continue;
    if (fields.some((field) => isKeyField(field, key))) {
      fields = fields.map((field) => (isKeyField(field, key) ? { ...field, name } : field));
      continue;
    }

    const known = findFutureKey(fields, key, name);
    if (known || (isRead && key.isInDocuments)) {
      fields = mapList(fields, (field) => (field === known ? { ...field, [key.fieldKeyword]: true } : field));
      continue;
    }

    const type = textOf(getProperty(container, `${key.fieldKeyword}Type`)) || getDefaultType(target);
    const data = getFieldContainerLevelKeyProperties({ target, container, key, type });
    const request = { target, type, siblings: [...keys, ...fields], data };
    const field = key.entityType ? getPatternField(request) : getField(request);
    if (key.propertiesRoot && field.properties) {
      keys.push({ ...field, properties: [...field.properties, ...fields] });
      fields = [];
    } else keys.push(field);
  }

  return keys.length === 0 && fields === entity.properties ? entity : { ...entity, properties: [...keys, ...fields] };
};

export const isKeyField = (field: Field, { fieldKeyword, isInDocuments }: ContainerKeyConfig): boolean =>
  (isInDocuments || field.containerLevelKey === true) && getProperty(field, fieldKeyword) === true;

/** The field that becomes a key of the container, since documents have only one of that name. */
export const findFutureKey = (
  fields: readonly Field[] = [],
  { isInDocuments }: ContainerKeyConfig,
  name: unknown,
): Field | undefined => (isInDocuments ? fields.find((field) => field.name === name) : undefined);

/**
 * The keywords that mark a field as a key of its container. They stay when its type changes, and are removed from
 * copies.
 */
export const getContainerKeyMarks = (target: TargetConfigs, field: Field): readonly string[] => {
  const keys = getContainerLevelKeyConfig(target);
  if (!field.containerLevelKey) return keys.filter((key) => isKeyField(field, key)).map((key) => key.fieldKeyword);

  const keywords = keys.map(({ fieldKeyword }) => fieldKeyword);
  return ['containerLevelKey', 'primaryKey', 'hasERDDivider', ...keywords];
};

/** The properties that make a field a key of the container. */
export const getFieldContainerLevelKeyProperties = ({
  target,
  container,
  key,
  type,
}: {
  readonly target: TargetConfigs;
  readonly container: Container;
  readonly key: ContainerKeyConfig;
  readonly type: string;
}): Readonly<Record<string, unknown>> => {
  const properties = {
    name: getProperty(container, `${key.fieldKeyword}Name`) ?? '',
    required: true,
    ...(!key.isInDocuments && {
      primaryKey: key.fieldPrimaryKey,
      containerLevelKey: true,
      hasERDDivider: key.hasERDDivider,
    }),
  };
  const isMarked = Boolean(
    Reflect.get(properties, key.fieldKeyword) ?? getFieldByType({ target, type })[key.fieldKeyword],
  );

  return isMarked ? properties : { ...properties, [key.fieldKeyword]: true };
};

/** Names a container's key "KEY" while it still has the name of any new field. */
export const withNamedKey = (target: TargetConfigs, container: Container): Container =>
  container.keyName === getTargetText(target, 'NEW___FIELD_NAME') ? { ...container, keyName: 'KEY' } : container;
