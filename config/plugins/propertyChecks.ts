import type { JSONPath } from 'jsonc-parser';
import { isEqual, uniqueByContent } from '../../common/records.ts';
import { getFirstRow, isRecord } from '../../model/objects.ts';
import type { PropertyDescriptor } from '../descriptors/propertyDescriptor.ts';
import { getOptionValue } from '../descriptors/search.ts';
import { type Fault, listParts, type Part, tell } from './findFaults.ts';
import { renameKeys } from './pluginDescriptors.ts';
import type { PluginDescriptor } from './pluginTree.ts';

interface Level {
  /** The name of its folder. */
  readonly name: string;
  /** Keywords for which the application or the target has a property, which a plugin only adjusts. */
  readonly describedElsewhere: (keyword: string) => boolean;
}

/** Finds properties of a level that share their values, and choices that can't be made. */
export const checkLevel = (tabs: unknown, level: Level): readonly Fault[] =>
  uniqueByContent(listByItem(tabs, level).flatMap((parts) => checkTogether(parts, level)));

/** The properties that one item has: those of all tabs together, and of fields those of each type. */
const listByItem = (tabs: unknown, { name }: Level): readonly (readonly Part[])[] => {
  const structures = listParts(tabs).map(({ value, at }) => ({
    value: getFirstRow(value)['structure'] ?? [],
    at: [...at, 'structure'],
  }));
  const types = new Set(structures.flatMap(({ value }) => (isRecord(value) ? Object.keys(value) : [])));
  if (types.size > 0)
    return [...types].map((type) =>
      structures.flatMap(({ value, at }) =>
        isRecord(value) ? listParts(value[type] ?? [], [...at, type]) : listParts(value, at),
      ),
    );

  // The second tab of the model has the properties of relationships.
  const isApart = (index: number) => name === 'model_level' && index === 1;
  return [true, false].map((apart) =>
    structures.filter((_, index) => isApart(index) === apart).flatMap(({ value, at }) => listParts(value, at)),
  );
};

interface PlacedProperty extends PropertyDescriptor {
  readonly at: JSONPath;
}

const checkTogether = (parts: readonly Part[], level: Level): readonly Fault[] => {
  const properties = parts.flatMap(({ value, at }) =>
    isRecord(value) ? { ...renameKeys(value as PluginDescriptor), at } : [],
  );
  return [
    ...findShared(properties),
    ...properties.flatMap((property) => findChoiceFaults(property, level)),
    ...parts.flatMap(({ value, at }) =>
      checkTogether(listParts(getFirstRow(value)['structure'] ?? [], [...at, 'structure']), level),
    ),
  ];
};

const findShared = (properties: readonly PlacedProperty[]): readonly Fault[] =>
  [...Map.groupBy(properties, ({ fieldKeyword }) => fieldKeyword)].flatMap(([keyword, sharing]) =>
    sharing
      .filter(
        (property, index) => keyword && sharing.slice(0, index).some((other) => !areAlternatives(property, other)),
      )
      .map(({ at }) => tell(`Another property has the keyword "${keyword}", too, so both change the same value.`, at)),
  );

/** Conditions decide which one is shown, such as the choices for each version of a database. */
const areAlternatives = (one: PropertyDescriptor, other: PropertyDescriptor): boolean => {
  const both = [one, other];
  const haveConditions = both.every(({ dependency = {} }) => Object.keys(dependency).length > 0);
  return both.some(isWithoutInput) || (haveConditions && !isEqual(one.dependency, other.dependency));
};

const isWithoutInput = ({ hidden, fieldType }: PropertyDescriptor): boolean =>
  Boolean(hidden) || fieldType === 'empty' || fieldType === 'title';

const findChoiceFaults = (property: PlacedProperty, { describedElsewhere }: Level): readonly Fault[] => {
  const { fieldKeyword = '', fieldType, options = [], defaultValue, typeable, at } = property;
  const hasOtherSource = property.dependencyOptions ?? property.propertySource ?? property.template ?? property.data;
  if (fieldType !== 'select' || !fieldKeyword || property.hidden || typeable || hasOtherSource) return [];
  if (options.length === 0)
    return describedElsewhere(fieldKeyword) ? [] : [tell(`"${fieldKeyword}" has no "options" to choose from.`, at)];

  const offered = new Set(['', ...options.map((option) => String(getOptionValue(option)))]);
  return [defaultValue ?? []].flat().every((value) => offered.has(String(value)))
    ? []
    : [tell(`The "defaultValue" of "${fieldKeyword}" isn't one of its "options".`, [...at, 'defaultValue'])];
};
