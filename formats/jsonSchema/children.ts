import type { JsonSchemaDraft } from '../../config/descriptors/jsonSchemaDrafts.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { isChoice, isMultipleStructureField } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getStandardType } from './standardTypes.ts';

/** The children of an item by the roles that they have in a schema, and in a document. */
export interface Children {
  readonly named: readonly Field[];
  readonly items: readonly Field[];
  readonly choices: readonly Field[];
  readonly conditionals: readonly Field[];
  /** The items of an array, with an empty place for each alternative of its choices. */
  readonly positions: readonly (Field | undefined)[];
}

/** A field that is the `key` of its document stands outside of it. */
export const isInDocument = (field: Field): boolean => field.key !== true;

export const groupChildren = (target: TargetConfigs, item: TreeItem): Children => {
  const [named, items, choices, conditionals]: [Field[], Field[], Field[], Field[]] = [[], [], [], []];
  const positions: (Field | undefined)[] = [];
  const isList = getStandardType(target, item).type === 'array';
  const add = (child: Field): void => {
    if (!isInDocument(child)) return;
    if (isMultipleStructureField(child)) child.properties?.forEach(add);
    else if (child.type === 'conditional') conditionals.push(child);
    else if (isChoice(child)) {
      choices.push(child);
      if (isList) positions.push(...Array.from({ length: countAlternatives(child) }, () => undefined));
    } else if (isList || child.arrayItem) {
      items.push(child);
      positions.push(child);
    } else named.push(child);
  };
  item.properties?.forEach(add);

  return { named, items, choices, conditionals, positions: items.length > 0 ? positions : [] };
};

/** How many places a choice takes among an array's items. A choice that only limits the array takes none. */
export const countAlternatives = ({ choice, properties = [] }: Field): number =>
  choice === 'not' || !properties.some(hasItems) ? 0 : properties.length;

const hasItems = ({ properties = [] }: Field): boolean =>
  properties.some((child) => child.arrayItem ?? (isChoice(child) && child.properties?.some(hasItems)));

/** Whether an array's only item describes all of its entries, and not just the first. */
export const isOneSchemaForAllItems = (item: TreeItem, { positions }: Children, draft: JsonSchemaDraft): boolean =>
  positions.length === 1 && positions[0] !== undefined && (draft !== '2020-12' || allowsMoreItems(item) === true);

export const allowsMoreItems = (item: TreeItem): unknown =>
  [item, ...((item as Field).multipleTypes ?? [])].find((each) => 'additionalItems' in each)?.additionalItems;
