import type { Id } from '../../model/ids.ts';
import { getLinks } from '../../modelling/polyglot/links.ts';
import type { WorkbookSource } from './rows.ts';
import type { CellRow, SheetHead } from './sheet.ts';
import { informationSheet } from './sheetNames.ts';

/** How a workbook was written, and by whom. An import has to know, to tell what a person has changed. */
export interface WorkbookInformation {
  readonly target?: string | undefined;
  readonly modelId?: Id | undefined;
  readonly definitionsId?: Id | undefined;
  readonly fullPathTechnicalNames: boolean;
  readonly resolvedDefinitions: boolean;
  /** The polyglot models that the model follows. A workbook only has what came from them. */
  readonly sources?: string | undefined;
}

const keys = {
  version: 'Application version',
  target: 'Target',
  pluginVersion: 'Plugin version',
  model: 'Model',
  definitions: 'Model definitions',
  fullPathTechnicalNames: 'Full path technical names',
  resolvedDefinitions: 'Resolved definitions',
  sources: 'Derived from',
} as const;

/** Row 2 tells the version of the application. */
export const writeInformation = (
  { target, model, fullPathTechnicalNames, resolvedDefinitions }: WorkbookSource,
  version: string,
): readonly [SheetHead, readonly CellRow[]] => [
  {
    name: informationSheet,
    columns: [
      { title: 'Name', isText: true, width: 30 },
      { title: 'Value', isText: true, width: 40 },
    ],
  },
  [
    [keys.version, version],
    [keys.target, target.target.link],
    [keys.pluginVersion, target.plugin?.version ?? null],
    [keys.model, model.id],
    [keys.definitions, model.definitions?.id ?? null],
    [keys.fullPathTechnicalNames, String(fullPathTechnicalNames)],
    [keys.resolvedDefinitions, String(resolvedDefinitions)],
    [
      keys.sources,
      getLinks(model)
        .map((link) => link.vodaravoModelName)
        .join(', '),
    ],
  ],
];

export const readInformation = (rows: readonly CellRow[]): WorkbookInformation => {
  const values = new Map(rows.map(([name, value]) => [name, String(value ?? '') || undefined]));
  const isSet = (key: string): boolean => values.get(key)?.toLowerCase() === 'true';
  return {
    target: values.get(keys.target),
    modelId: values.get(keys.model),
    definitionsId: values.get(keys.definitions),
    fullPathTechnicalNames: isSet(keys.fullPathTechnicalNames),
    resolvedDefinitions: isSet(keys.resolvedDefinitions),
    sources: values.get(keys.sources),
  };
};
