/*
 * Reads the frame styles that a target configures for fields, and merges those whose conditions
 * hold for an item. The configuration is untyped, so entries and values are checked and converted
 * before use, and whatever has the wrong form is dropped.
 */
import { memoize } from '../../common/memoize.ts';
import { checkDependency, type DependencyContext } from '../../config/descriptors/checkDependency.ts';
import type { DependencyCondition } from '../../config/descriptors/dependencyCondition.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import { isRecord } from '../../model/objects.ts';

/** The style of a node's frame that a target can set. Missing values have defaults. */
export interface NodeStyle {
  readonly fill?: string;
  readonly stroke?: string;
  readonly strokeWidth?: number;
  readonly strokeDasharray?: readonly number[];
}

const usualStyle: NodeStyle = {};

/** Returns the style for a field. If the conditions of several entries hold, the first one has priority. */
export const getDtdFieldNodeStyle = (
  target: TargetConfigs,
  item: TreeItem,
  getContext: () => DependencyContext,
): NodeStyle => {
  const entries = getEntries(target);
  // Leaves before the context is built, since without entries no condition has to be checked.
  if (entries.length === 0) return usualStyle;

  const context = getContext();
  // Entries are merged by property: if the first sets only a fill and the second a fill and a
  // stroke, the result has the first fill and the second stroke. An entry without a condition
  // holds for every field.
  return entries
    .filter(({ condition }) => !condition || checkDependency({ condition, item, context }))
    .reduce((earlier, { style }) => ({ ...style, ...earlier }), usualStyle);
};

interface StyleEntry {
  readonly condition: DependencyCondition | undefined;
  readonly style: NodeStyle;
}

/**
 * Memoized because it is needed again for every field node.
 */
const getEntries = memoize(({ centralPaneConfigJSON }: TargetConfigs): readonly StyleEntry[] => {
  const { styleConfig } = centralPaneConfigJSON.collectionLevel;
  const ofField = isRecord(styleConfig) ? styleConfig['field'] : undefined;
  // Flattening accepts both a single entry and a list of them.
  return [isRecord(ofField) ? ofField['dtd'] : []]
    .flat()
    .filter(isRecord)
    .map(({ dependency, value }) => ({
      condition: dependency as DependencyCondition | undefined,
      style: isRecord(value) ? readStyle(value) : usualStyle,
    }));
});

/** Keys may be written as in style sheets or as in JavaScript. */
const readStyle = (value: Readonly<Record<string, unknown>>): NodeStyle => {
  const { fill, stroke, strokeWidth = value['stroke-width'], strokeDasharray = value['stroke-dasharray'] } = value;
  // "2px" gives 2, and "10" is limited to 4. A text without digits leaves the width unset, so the
  // painter's default applies.
  const [width] = readNumbers(strokeWidth);
  return {
    ...(typeof fill === 'string' && { fill }),
    ...(typeof stroke === 'string' && { stroke }),
    ...(width !== undefined && { strokeWidth: Math.min(width, 4) }),
    ...(strokeDasharray !== undefined && { strokeDasharray: readNumbers(strokeDasharray) }),
  };
};

/**
 * Both "4, 2.5" and the list [4, 2.5] give 4 and 2.5, since a list is first turned into text.
 * Signs are ignored.
 */
const readNumbers = (value: unknown): readonly number[] => (String(value).match(/\d+(\.\d+)?/g) ?? []).map(Number);
