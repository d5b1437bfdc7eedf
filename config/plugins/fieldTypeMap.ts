import { mapValues } from '../../common/records.ts';
import type { FieldSubtype, JsonTypes, ParentChildMap } from '../descriptors/fieldLevelConfig.ts';
import type { PluginFieldType, PluginSubtype } from './pluginTree.ts';

type FieldTypes = readonly PluginFieldType[];

/** How a plugin's types nest, from the settings of each type. */
export const getParentChildMapConfig = (types: FieldTypes): ParentChildMap => {
  // The first type of a family represents it, unless another one is marked. A type for JSON text comes last, except for
  // the subquery, which only a view can have.
  const rank = ({ name, jsonType }: PluginFieldType): number =>
    name === 'joinSubquery' ? 2 : Number(Boolean(jsonType));
  const children = types.filter(hasParent).toSorted((left, right) => rank(left) - rank(right));
  return {
    contain: collect(types, ({ defaultValues }) =>
      defaultValues.childValueType ? [defaultValues.childValueType].flat() : undefined,
    ),
    childOf: Object.fromEntries(children.map(({ name, parentType }) => [name, parentType])),
    parentTo: Object.fromEntries(
      [...Map.groupBy(children, ({ parentType }) => parentType)].map(([parent, group]) => [
        parent,
        group.map(({ name }) => name),
      ]),
    ),
    modeMap: collect(types, ({ mode }) =>
      mode?.length ? Object.fromEntries(mode.map(({ name, parentType = name }) => [name, parentType])) : undefined,
    ),
    subtypes: collect(types, ({ subtypes }) => subtypes && mapValues(subtypes, getFieldSubtypesConfig)),
    keyTypes: collect(types, ({ keyTypes }) => keyTypes),
    defaults: Object.fromEntries(
      types.filter((type) => type.default).map(({ name, parentType = name }) => [parentType, name]),
    ),
    jsonTypes: getJsonTypeConfig(types),
  };
};

const hasParent = (type: PluginFieldType): type is PluginFieldType & { readonly parentType: string } =>
  Boolean(type.parentType);

/** One setting of all types, by type. Types without it are left out. */
const collect = <Value>(
  types: FieldTypes,
  read: (type: PluginFieldType) => Value | undefined,
): Readonly<Record<string, Value>> =>
  Object.fromEntries(
    types.flatMap((type) => {
      const value = read(type);
      return value === undefined ? [] : [[type.name, value]];
    }),
  );

/** A subtype may have one type or a list of them. */
const getFieldSubtypesConfig = ({ parentType, ...names }: PluginSubtype): FieldSubtype => ({
  ...(parentType && { parentType }),
  ...Object.fromEntries(
    Object.entries(names)
      .map(([key, value]): [string, readonly string[]] => [key, value ? [value].flat() : []])
      .filter(([, list]) => list.length > 0),
  ),
});

/** The types of values inside of JSON text: those without a position first, and then by position. */
export const getJsonTypeConfig = (types: FieldTypes): JsonTypes => {
  const jsonTypes = types
    .flatMap(({ name, jsonType }) => (jsonType ? [{ name, settings: jsonType === true ? {} : jsonType }] : []))
    .sort((left, right) => (left.settings.order || 0) - (right.settings.order || 0));
  return {
    types: jsonTypes.map(({ name }) => name),
    nameMap: Object.fromEntries(
      jsonTypes.flatMap(({ name, settings }) => (settings.name ? [[name, settings.name]] : [])),
    ),
    jsonRootTypes: jsonTypes.flatMap(({ name, settings }) => (settings.jsonRoot ? [name] : [])),
    sources: Object.fromEntries(
      jsonTypes.flatMap(({ name, settings }) => (settings.source ? [[name, settings.source]] : [])),
    ),
  };
};
