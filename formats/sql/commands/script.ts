import type {
  DdlProperties,
  DdlWarning,
  ParsedIndex,
  ParsedSchema,
  ParsedSchemaObject,
  ParsedTable,
  ParsedView,
} from '../parsedDdl.ts';
import { listRows } from '../../../model/objects.ts';
import type { DdlCommand, DdlRelationship, InTable } from './commands.ts';
import { getFullName, NamedObjects, type ObjectName } from './namedObjects.ts';

/** The state of a script: everything that the commands so far have created. */
export const createScript = (defaultSchemaName?: string, searchPath: string[] = []) => ({
  searchPath,
  tables: new Set<Table>(),
  tablesByName: new NamedObjects<Table>(defaultSchemaName, searchPath),
  tablesByFormerName: new NamedObjects<Table>(defaultSchemaName, searchPath),
  views: new Set<Changing<ParsedView>>(),
  viewsByName: new NamedObjects<Changing<ParsedView>>(defaultSchemaName, searchPath),
  relationships: new Set<Related>(),
  indexes: new Set<Indexed>(),
  /** All indexes, including removed ones. */
  indexesByName: new NamedObjects<Indexed>(defaultSchemaName),
  schemas: new Map<string, ParsedSchema>(),
  functions: new Map<string, ParsedSchemaObject>(),
  procedures: new Map<string, ParsedSchemaObject>(),
  sequences: [] as Changing<ParsedSchemaObject>[],
  sequencesByName: new NamedObjects<Changing<ParsedSchemaObject>>(defaultSchemaName),
  types: new Set<Changing<DdlProperties>>(),
  typesByName: new NamedObjects<Changing<DdlProperties>>(defaultSchemaName),
  tablespaces: [] as DdlProperties[],
  users: [] as DdlProperties[],
  warnings: [] as DdlWarning[],
});

export type Script = ReturnType<typeof createScript>;

/** An object that later commands change. Its record is replaced, never changed in place. */
export interface Changing<Item> {
  current: Item;
}

export interface Table extends Changing<ParsedTable> {
  /** Removed together with the table. */
  readonly relationships: Related[];
  readonly indexes: Indexed[];
}

export interface Related {
  relationship: DdlRelationship;
  readonly child: Table | undefined;
  readonly parent: Table | undefined;
}

export interface Indexed {
  index: ParsedIndex;
  readonly table: Table | undefined;
}

export type CommandOf<Type extends DdlCommand['type']> = Extract<DdlCommand, { readonly type: Type }>;

export type Handlers = { readonly [Type in DdlCommand['type']]: (script: Script, command: CommandOf<Type>) => void };

export const nameOf = ({ schemaName, tableName }: InTable): ObjectName => ({ schemaName, name: tableName });

/**
 * Finds a table that a command changes. Nothing if the script doesn't create it: dumps also remove things before they
 * create them.
 */
export const findTableToChange = (script: Script, place: InTable): Table | undefined => {
  const table = script.tablesByName.find(nameOf(place));
  if (!table && !script.viewsByName.find(nameOf(place))) {
    const message = `A change of "${getFullName(nameOf(place))}" is left out: the script doesn't create that table.`;
    script.warnings.push({ message, skipped: 'change', missingEntity: place.tableName });
  }
  return table;
};

/** Routines with the same name may differ in their arguments. */
export const getSignature = ({ schemaName, name, functionArguments, inputArgs, args }: ParsedSchemaObject): string =>
  JSON.stringify([schemaName, name, functionArguments ?? inputArgs ?? args]);

export const getColumnsOfIndex = ({ columns, indxKey }: DdlProperties): readonly string[] =>
  listRows(columns ?? indxKey).map(({ name }) => String(name));

/** Removes members from a table's list, and from the script's. */
export const removeMembers = <Member>(
  { own, all }: { readonly own: Member[]; readonly all: Set<Member> },
  isGone: (member: Member) => boolean,
): void => {
  for (const member of own.filter(isGone)) {
    own.splice(own.indexOf(member), 1);
    all.delete(member);
  }
};
