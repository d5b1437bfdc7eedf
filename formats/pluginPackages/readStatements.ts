/*
 * Parses the statement of each package separately, then converts all results together. Parsing one
 * by one lets a refused statement be reported without losing the others, and the joint conversion
 * lets tables refer to each other. Afterwards, each converted table is assigned to its package by
 * position, which requires that both lists keep the same order.
 */
import { getTargetText } from '../../config/texts/getText.ts';
import type { Entity } from '../../model/entity.ts';
import type { ModelParts, PartsRequest, ReadWarning } from '../reading/reader.ts';
import { foldCommands } from '../sql/commands/foldCommands.ts';
import { DdlParsingError } from '../sql/ddlParsingError.ts';
import { findDialect } from '../sql/dialectNames.ts';
import type { ParsedDdl } from '../sql/parsedDdl.ts';
import { parseDdl } from '../sql/parseDdl.ts';
import { convertTableDataToModel } from '../sql/toModel/convertTableDataToModel.ts';
import type { EntityPackage } from './packages.ts';

export interface Statements {
  readonly tables: ReadonlyMap<EntityPackage, Entity>;
  readonly parts: ModelParts;
  readonly warnings: readonly ReadWarning[];
}

/**
 * Reads the statements of all packages as one script, so that foreign keys find their tables. Refused ones are
 * reported.
 */
export const readStatements = async (
  packages: readonly EntityPackage[],
  { target, model, earlier }: PartsRequest,
): Promise<Statements> => {
  // The first package with a statement determines the dialect for all of them.
  const dialect = findDialect(packages.find(({ ddl }) => ddl)?.ddl?.type ?? '');
  const warnings: ReadWarning[] = [];
  const scripts = new Map<EntityPackage, ParsedDdl>();

  for (const each of packages) {
    if (!each.ddl || each.name === undefined) continue;
    const refuse = (reason: string) => {
      const message = getTargetText(target, 'DATABASE_SESSION___STATEMENT_REFUSED', { name: each.name ?? '', reason });
      warnings.push({ message, skipped: 'statement' });
    };
    try {
      const script = { ddl: each.ddl.script, defaultSchemaName: each.container, appTarget: target.target.link };
      const parsed = dialect && (await parseDdl({ ...script, typeOfDb: dialect.key }));
      // A script that breaks off is refused as a whole. From the others, only the first table is
      // kept, so that each package owns at most one, and views are dropped because they are read
      // separately.
      if (parsed?.warnings.some(({ breaksOff }) => breaksOff)) refuse('it breaks off');
      else if (parsed) scripts.set(each, { ...parsed, tableList: parsed.tableList.slice(0, 1), views: [] });
      else refuse(`there is no dialect "${each.ddl.type}"`);
    } catch (error) {
      // Only syntax errors become warnings. Anything else is unexpected and ends the reading.
      if (!(error instanceof DdlParsingError)) throw error;
      refuse(error.antlrMessage);
    }
  }
  if (!dialect) return { tables: new Map(), parts: {}, warnings };

  // An empty fold supplies the names of all lists in a parsed script. Each list is then joined
  // over the scripts, in the order of the packages.
  const lists = Object.keys(foldCommands([])).map((key) => [
    key,
    [...scripts.values()].flatMap((parsed): readonly unknown[] => parsed[key as keyof ParsedDdl]),
  ]);
  const { parts, warnings: more = [] } = await convertTableDataToModel({
    parsed: Object.fromEntries(lists),
    dialect,
    target,
    model,
    earlier,
  });
  // Repeats the order of the joined tables. If A and C have a table but B has none, the owners are
  // [A, C], and the second collection belongs to C.
  const owners = [...scripts].flatMap(([owner, { tableList }]) => tableList.map(() => owner));
  const tables = new Map(
    owners.flatMap((owner, index) => (parts.collections?.[index] ? [[owner, parts.collections[index]] as const] : [])),
  );

  return { tables, parts, warnings: [...warnings, ...more] };
};
