import type { DdlCommand } from '../commands/commands.ts';
import { changeSchemaNames } from './schemaNames.ts';

/** Where a script goes on in another database. */
export interface Connection {
  readonly database: string;
  /** How many commands come before. */
  readonly start: number;
}

/**
 * The export of a whole server has several databases, but a model has one level of containers. So schemas with the same
 * name in further databases get the database's name, too.
 */
export const keepDatabasesApart = (
  commands: readonly DdlCommand[],
  connections: readonly Connection[],
): readonly DdlCommand[] => {
  const databases = new Map<string, string>();
  const places = [{ database: '', start: 0 }, ...connections];
  const parts = places.map(({ database, start }, index) => ({
    database,
    commands: commands.slice(start, places[index + 1]?.start),
  }));
  const used = new Set(parts.flatMap((part) => (part.commands.length > 0 ? part.database : [])));
  if (used.size < 2) return commands;

  return parts.flatMap((part) => {
    const databaseName = part.database;
    const names = new Set<string>();
    const name = (schemaName: string): string => {
      const first = databases.get(schemaName.toLowerCase()) ?? databaseName;
      databases.set(schemaName.toLowerCase(), first);
      const ownName = first === databaseName ? schemaName : `${databaseName}.${schemaName}`;
      names.add(ownName);
      return ownName;
    };
    const own = part.commands.map((command) => changeSchemaNames(command, { name }));
    if (!databaseName) return own;
    const schemas = [...names].map(
      (each) => ({ type: 'addSchema', data: { name: each, data: { databaseName } } }) as const,
    );
    return [...schemas, ...own];
  });
};
