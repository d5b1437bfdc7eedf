import { memoize } from '../../common/memoize.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { isRecord, listOrEmpty, ownValue, recordOrEmpty, textOrEmpty } from '../../model/objects.ts';
import { attributeSheets, fieldFlags, getAllColumns, getDataTypes, type Column } from './columns.ts';
import type { ModelSheet } from './sheetNames.ts';

/**
 * The properties that become columns, chosen once for each target and stored in a file that a team can share. A new
 * property of the target, which isn't in the lists yet, is treated like its neighbours.
 */
export interface WorkbookOptions {
  readonly modelLevel?: readonly TabOption[];
  readonly containerLevel?: readonly TabOption[];
  readonly entityLevel?: readonly TabOption[];
  readonly viewLevel?: readonly TabOption[];
  readonly relationshipLevel?: readonly TabOption[];
  readonly diagramViewLevel?: readonly TabOption[];
  readonly entityAttributesLevel?: AttributeOptions;
  readonly viewAttributesLevel?: AttributeOptions;
  readonly relationshipAttributesLevel?: AttributeOptions;
}

interface ChosenProperties {
  readonly include: readonly string[];
  readonly exclude?: readonly string[];
}

interface TabOption extends ChosenProperties {
  readonly tab: string;
}

interface AttributeOptions {
  readonly tab: string;
  /** Properties that several types have. */
  readonly common: ChosenProperties;
  readonly types: Readonly<Record<string, ChosenProperties>>;
}

export type OptionLevel = keyof WorkbookOptions;

/** Definitions have the columns of the entities' fields. */
export const levelOfSheet: Readonly<Record<ModelSheet, OptionLevel>> = {
  model: 'modelLevel',
  containers: 'containerLevel',
  entities: 'entityLevel',
  entityAttributes: 'entityAttributesLevel',
  views: 'viewLevel',
  viewAttributes: 'viewAttributesLevel',
  relationships: 'relationshipLevel',
  relationshipAttributes: 'relationshipAttributesLevel',
  definitions: 'entityAttributesLevel',
  diagramViews: 'diagramViewLevel',
};

/** A group of properties to choose from: those of a tab, or those of a type. */
export interface ColumnGroup {
  readonly sheet: ModelSheet;
  /** The tab, or the type. Nothing for properties that several types have. */
  readonly name: string | undefined;
  readonly columns: readonly Column[];
}

/** All columns that can be left out, each once. */
export const listColumnGroups = memoize((target: TargetConfigs): readonly ColumnGroup[] =>
  [...getAllColumns(target)].flatMap(([sheet, columns]) => {
    if (sheet === 'definitions') return [];
    const dataTypes = new Set(getDataTypes(target));
    const nameGroup = ({ tab, types }: Column): string | undefined => {
      if (!attributeSheets.has(sheet)) return tab;
      const [only, another] = [...(types ?? [])].filter((type) => dataTypes.has(type));
      return another === undefined ? only : undefined;
    };
    const groups = Map.groupBy(columns.filter(canBeLeftOut), nameGroup);
    return [...groups].map(([name, own]) => ({ sheet, name, columns: own }));
  }),
);

/** Whether a column can be left out. Without the others, an import couldn't identify the rows. */
const canBeLeftOut = ({ tab, keyword, types }: Column): boolean =>
  tab !== undefined && !lastingKeywords.has(keyword) && !(types && flagKeywords.has(keyword));

const lastingKeywords: ReadonlySet<string> = new Set(['name', 'collectionName', 'modelName', 'type']);

const flagKeywords: ReadonlySet<string> = new Set(fieldFlags.map(({ keyword }) => keyword));

/** All properties. For diagram views, only their names, their members and the members' colours. */
export const getDefaultOptions = memoize((target: TargetConfigs): WorkbookOptions =>
  createOptions(target, ({ sheet, column }) => sheet !== 'diagramViews' || column.isOfBox === true),
);

export const createOptions = (
  target: TargetConfigs,
  isChosen: (place: { readonly sheet: ModelSheet; readonly column: Column }) => boolean,
): WorkbookOptions => {
  const options: Record<string, unknown> = {};
  for (const [sheet, groups] of Map.groupBy(listColumnGroups(target), (group) => group.sheet)) {
    const choices = groups.map(({ name, columns }) => {
      const { true: include = [], false: exclude = [] } = Object.groupBy(columns, (column) =>
        String(isChosen({ sheet, column })),
      );
      return [name, { include: include.map(getKey), exclude: exclude.map(getKey) }] as const;
    });
    options[levelOfSheet[sheet]] = attributeSheets.has(sheet)
      ? {
          tab: 'Details',
          common: choices.find(([name]) => name === undefined)?.[1] ?? { include: [] },
          types: Object.fromEntries(choices.filter(([name]) => name !== undefined)),
        }
      : choices.map(([tab, chosen]) => ({ tab, ...chosen }));
  }
  return options;
};

const getKey = ({ keyword, parentObject }: Column): string => (parentObject ? `${parentObject}.${keyword}` : keyword);

/** The columns of a workbook. The file of options may come from anywhere, so its content is checked. */
export const chooseColumns = (
  target: TargetConfigs,
  options: WorkbookOptions,
): ReadonlyMap<ModelSheet, readonly Column[]> =>
  new Map(
    [...getAllColumns(target)].map(([sheet, columns]) => {
      const level: unknown = options[levelOfSheet[sheet]] ?? getDefaultOptions(target)[levelOfSheet[sheet]];
      const lists = readLists(level);
      return [sheet, columns.filter((column) => !canBeLeftOut(column) || isIncluded(lists, column))];
    }),
  );

interface Lists {
  readonly included: ReadonlySet<string>;
  readonly excluded: ReadonlySet<string>;
  readonly hasExcluded: boolean;
}

const readLists = (level: unknown): Lists => {
  const { common, types } = recordOrEmpty(level);
  const choices = [...listOrEmpty(level), common, ...Object.values(recordOrEmpty(types))].filter(isRecord);
  const listAll = (key: 'include' | 'exclude') =>
    choices.flatMap((choice) => listOrEmpty(ownValue(choice, key)).map(textOrEmpty));
  return {
    included: new Set(listAll('include')),
    excluded: new Set(listAll('exclude')),
    hasExcluded: choices.some((choice) => Array.isArray(choice['exclude'])),
  };
};

const isIncluded = ({ included, excluded, hasExcluded }: Lists, column: Column): boolean => {
  const keys = [getKey(column), column.keyword];
  return keys.some((key) => included.has(key)) || (hasExcluded && !keys.some((key) => excluded.has(key)));
};
