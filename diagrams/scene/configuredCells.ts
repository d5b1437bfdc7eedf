import { memoize } from '../../common/memoize.ts';
import { checkDependency, type DependencyContext } from '../../config/descriptors/checkDependency.ts';
import type { DependencyCondition } from '../../config/descriptors/dependencyCondition.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field } from '../../model/field.ts';
import { isRecord } from '../../model/objects.ts';
import { addDefaultErdStyles, type ConfiguredCell, type RowStyle } from '../layout/fieldRowStyles.ts';
import type { Holder } from './fieldRows.ts';

const standardCells = ['keys', 'type', 'indexes', 'refType'] as const;

/** Returns the cells in the rows of a target's boxes: standard cells, and those that the target describes. */
export const getRowCells = memoize(({ centralPaneConfigJSON }: TargetConfigs) => {
  const { styleConfig } = centralPaneConfigJSON.collectionLevel;
  const ofField = isRecord(styleConfig) ? styleConfig['field'] : undefined;
  const own = isRecord(ofField) && Array.isArray(ofField['erd']) ? (ofField['erd'] as readonly RowStyle[]) : [];
  const cells = addDefaultErdStyles(standardCells, own).flat(5) as readonly (string | ConfiguredCell)[];

  const standard = new Set(cells.filter((cell) => typeof cell === 'string'));
  // The name stands between the keys and the type.
  const [keys, type] = ['keys', 'type'].map((cell) => cells.indexOf(cell)) as [number, number];
  const isOwn = (cell: string | ConfiguredCell): cell is ConfiguredCell => typeof cell !== 'string';
  return {
    standard,
    beforeKeys: cells.slice(0, Math.max(0, keys)).filter(isOwn),
    beforeType: cells.slice(Math.max(0, keys), Math.max(0, keys, type)).filter(isOwn),
    behindType: cells.slice(Math.max(0, keys, type)).filter((cell) => cell !== 'type' && cell !== 'keys'),
  };
});

interface CellQuestion {
  readonly field: Field;
  readonly entity: Holder;
  /** For a reference, its definition, which is used if the field itself has no value. */
  readonly definition: object | undefined;
  readonly context: DependencyContext;
}

/** Returns the text of a cell that the target describes, or an empty one if it doesn't apply to the field. */
export const getValueByItem = (cell: ConfiguredCell, { field, entity, definition, context }: CellQuestion): string => {
  const condition = cell.dependency as DependencyCondition | undefined;
  if (condition && !checkDependency({ condition, item: field, context })) return '';

  const { value } = cell;
  if (typeof value === 'string') return `${value}${getOrderingNumbers(cell, field, entity)}`;
  if (!value) return '';
  return getValueByKey({ ...value, data: field }) || (definition ? getValueByKey({ ...value, data: definition }) : '');
};

interface KeyQuestion {
  /** The path to a value, with a star for each element of a list: "parts.*.name". */
  readonly key: string;
  readonly data: unknown;
  /** The text, with the last part of the key in braces as a placeholder for the value. */
  readonly template?: string;
  readonly defaultValue?: string;
}

export const getValueByKey = ({ key, data, template, defaultValue }: KeyQuestion): string => {
  const [first = '', ...rest] = key.split('.');
  const value = isRecord(data) ? data[first] : undefined;
  if (value === undefined && defaultValue === undefined) return '';

  const more = { ...(template !== undefined && { template }), ...(defaultValue !== undefined && { defaultValue }) };
  if (rest[0] === '*') {
    const below = rest.slice(1).join('.');
    const elements: readonly unknown[] = Array.isArray(value) ? value : [value];
    return elements.map((element) => getValueByKey({ ...more, key: below, data: element })).join('');
  }
  if (rest.length > 0) return getValueByKey({ ...more, key: rest.join('.'), data: value });

  const place = `{${first}}`;
  const text = String(value || defaultValue || '');
  return template?.includes(place) ? template.replaceAll(place, () => text) : text;
};

/** Returns the field's positions in the entity's lists of keys, counted from 1: "2" or "1.2". */
export const getOrderingNumbers = (
  { orderingNumbersBy = [], dependency }: ConfiguredCell,
  field: Field,
  entity: Holder,
): string => {
  const isCounted = (element: unknown): boolean =>
    !dependency ||
    checkDependency({ condition: dependency as DependencyCondition, item: isRecord(element) ? element : {} });
  const find = (holder: unknown, [key = '', ...rest]: readonly string[]): readonly (readonly number[])[] => {
    const value = isRecord(holder) ? holder[key] : undefined;
    if (rest.length === 0) {
      const place = Array.isArray(value) ? value.findIndex((part) => isRecord(part) && part['keyId'] === field.id) : -1;
      return place < 0 ? [] : [[place]];
    }
    if (!Array.isArray(value)) return find(value, rest);
    return value.filter(isCounted).flatMap((element, index) => find(element, rest).map((places) => [index, ...places]));
  };

  return orderingNumbersBy.length === 0
    ? ''
    : find(entity, orderingNumbersBy)
        .map((places) => places.map((place) => place + 1).join('.'))
        .join(',');
};
