import { memoize } from '../../common/memoize.ts';
import { isEqual } from '../../common/records.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getWrittenDialect } from '../../config/writtenDialect.ts';
import type { DdlRequest, DdlWarning, ParsedDdl } from './parsedDdl.ts';
import { createReadFailure } from '../reading/readFailure.ts';
import type { ModelParts, PartsRequest, Reader, ReadOptions, ReadResult, ReadWarning } from '../reading/reader.ts';
import { withRenamedObjects } from '../reading/namesInSource.ts';
import { hasScriptHeader } from '../writing/scriptHeader.ts';
import type { SourceFile } from '../reading/sourceFile.ts';
import type { DdlCommand } from './commands/commands.ts';
import { foldScripts } from './commands/foldCommands.ts';
import { isSameName } from './commands/namedObjects.ts';
import { describeSkipped } from './commands/skippedStatements.ts';
import { DdlParsingError } from './ddlParsingError.ts';
import { findDialect, findDialectOf, getDefaultDialect, type SqlDialect, sqlDialects } from './dialectNames.ts';
import { arrangeScripts, findFolder } from './arrangeScripts.ts';
import { writeOwnScript } from './ownScript.ts';
import { anyPath } from './lexemes.ts';
import { type ParsedScript, parseScript } from './parseDdl.ts';
import { asStored, getTypeOrigin, listColumns } from './knownTypes.ts';
import { countSigns, recognizeDialect } from './recognizeDialect.ts';
import { withoutQuotedParts } from './quotedParts.ts';
import { repairText } from './soundText.ts';
import {
  listAlteredTables,
  listDroppedKeys,
  listDroppedObjects,
  listRenamedSchemas,
  listRenamedViews,
  withRenewedColumns,
} from './toModel/alteredTables.ts';
import { convertTableDataToModel } from './toModel/convertTableDataToModel.ts';

const title = 'Error reading DDL file';

/** Reads a script of any dialect into the parts of a model for any target. */
export const readDdl: Reader = async ({ file, ...request }) => {
  const ddl = await file.readText();
  if (ddl.trim() === '') throw createReadFailure(getTargetText(request.target, 'READING___EMPTY_FILE'), { title });
  return convertScripts([await readScript(ddl, request)], request);
};

export interface ScriptFile {
  readonly path: string;
  readonly open: () => Promise<SourceFile>;
}

/** The result of one file, or of several that belong together. */
export interface ScriptReading<File> {
  /** The first file that runs. */
  readonly file: File;
  /** The folder that several files share. */
  readonly folder?: string;
  readonly read: (request: PartsRequest) => Promise<ReadResult>;
}

/** Scripts that are chosen together are read as a single one. Those that fail are read alone. */
export const readScripts = async <File extends ScriptFile>(
  files: readonly File[],
  { report, ...choice }: DialectChoice & { readonly report: (file: SourceFile, index: number) => void },
): Promise<readonly ScriptReading<File>[]> => {
  const failures = new Map<File, unknown>();
  const tryEach = async <Given extends { readonly file: File }, Result>(
    all: readonly Given[],
    step: (given: Given, index: number) => Promise<Result>,
  ): Promise<readonly Result[]> => {
    const results: Result[] = [];
    for (const [index, given] of all.entries()) {
      try {
        results.push(await step(given, index));
      } catch (error) {
        failures.set(given.file, error);
      }
    }
    return results;
  };
  const texts = await tryEach(
    files.map((file) => ({ file })),
    async ({ file }, index) => {
      const source = await file.open();
      report(source, index);
      return { file, ddl: await source.readText() };
    },
  );
  // Most scripts of a project are too short to recognize their dialect alone.
  const all = texts.map(({ ddl }) => ddl.slice(0, 100_000)).join('\n');
  const common = recognizeDialect(all, getDefaultDialect(choice.target));
  const scripts = await tryEach(texts, async ({ file, ddl }) => ({
    ...(await readScript(ddl, { ...choice, common, hasOthers: true })),
    path: file.path,
    file,
  }));
  const { databases, undoing } = arrangeScripts(scripts);
  const { length } = findFolder(scripts);
  const namesOfUndoing = undoing.map(({ path }) => path.slice(length)).join(', ');
  const leftOut = undoing.slice(0, 1).map(({ path }) => ({
    message: `Scripts that take back what the others do are left out: ${namesOfUndoing}.`,
    place: { file: path },
    skipped: 'script',
    count: undoing.length,
  }));
  const read = databases.flatMap((database, index): readonly ScriptReading<File>[] => {
    const [first, ...others] = database;
    if (!first) return [];
    const readDatabase = async (request: PartsRequest) => {
      const { warnings = [], ...result } = await convertScripts([first, ...others], request);
      return { ...result, warnings: [...(index === 0 ? leftOut : []), ...warnings] };
    };
    return [{ file: first.file, ...(others.length > 0 && { folder: findFolder(database) }), read: readDatabase }];
  });
  const failed = files.filter((file) => failures.has(file));
  return [...read, ...failed.map((file) => ({ file, read: () => Promise.reject(failures.get(file)) }))];
};

type DialectChoice = { readonly target: TargetConfigs; readonly options: ReadOptions };
type SharedDialect = { readonly common?: string };

interface ReadScript extends ParsedScript {
  readonly dialect: SqlDialect;
  readonly path?: string;
  readonly isWritten: boolean;
  /** Reads the script again, with this schema for everything that names none. */
  readonly readIn: (schemaName: string) => Promise<ParsedScript>;
}

type Scripts = readonly [ReadScript, ...ReadScript[]];

/** @param common the dialect of the scripts that are read together */
const getDialect = (ddl: string, { target, options, common }: DialectChoice & SharedDialect): SqlDialect => {
  const recognized = common
    ? recognizeDialect(ddl, common, sureLead)
    : recognizeDialect(ddl, getDefaultDialect(target));
  const name = options.dialect ?? recognized;
  const dialect = findDialect(name);
  if (dialect) return dialect;
  throw createReadFailure(
    `There is no dialect "${name}". Choose one of ${sqlDialects.map(({ key }) => key).join(', ')}.`,
  );
};

/**
 * What the model itself says in the dialect of a script, as that would be read. What the script says in the same words
 * is no news, and what it lacks like them may be something that the dialect can't say.
 */
const readOwnWords = async (
  { parts: { collections = [], views = [] } }: ReadResult,
  request: PartsRequest,
  { scripts, key: dialect }: { readonly scripts: Scripts } & Pick<SqlDialect, 'key'>,
): Promise<ModelParts | undefined> => {
  if (collections.length + views.length === 0) return undefined;
  const written = dialect === 'mssql' && getWrittenDialect(request.target) === 'synapse' ? 'synapse' : dialect;
  const ddl = await writeOwnScript(request, written);
  if (!ddl) return undefined;
  const script = await readScript(ddl.replaceAll('\r\n', '\n'), {
    ...request,
    options: { ...request.options, dialect },
  });
  // A server has its own words for types: NUMBER(38,0) for INT.
  const isOfServer = scripts
    .flatMap(({ commands }) => listColumns(commands))
    .every((row) => isEqual(asStored(dialect, row), row));
  const store = (command: DdlCommand): DdlCommand => {
    if (command.type !== 'addTable') return command;
    const { tableContent } = command.data;
    const rows = tableContent.rows.map((row) => asStored(dialect, row));
    return { ...command, data: { ...command.data, tableContent: { ...tableContent, rows } } };
  };
  const told = isOfServer ? { ...script, commands: script.commands.map(store) } : script;
  return (await convertScripts([told], request, { isOwn: true })).parts;
};

const convertScripts = async (
  given: Scripts,
  { model, ...around }: PartsRequest,
  { isOwn = false } = {},
): Promise<ReadResult> => {
  const renamedSchemas = listRenamedSchemas(model, given);
  const request = { ...around, model: withRenamedObjects(model, renamedSchemas) };
  const scripts = await placeNameless(given);
  const dialect = { defaultSchemaName: findOnlySchema(scripts), ...scripts[0].dialect };
  const altered = listAlteredTables({ ...request, dialect }, scripts);
  const droppedKeys = listDroppedKeys(request.model, altered, scripts);
  // Many dumps drop a table to create it anew, and may break off between the two.
  const isBroken = scripts.some((script) => script.skipped.some(({ breaksOff }) => breaksOff));
  const droppedObjects = isOwn || isBroken ? [] : listDroppedObjects({ ...request, dialect }, scripts);
  const found = altered.map((data) => ({ type: 'addTable', data }) as const);
  const folded = foldScripts([{ commands: found }, ...scripts], dialect);
  const commands = scripts.flatMap((script) => script.commands);
  const tableList = folded.tableList.map((table) => withRenewedColumns(table, altered, commands));
  // A dump creates some views without their tables first, and their real queries come at its end.
  const views = isBroken ? folded.views.filter(({ asSelect }) => /\bfrom\b/i.test(asSelect)) : folded.views;
  const parsed = { ...folded, tableList, views };
  request.report(`found ${parsed.tableList.length} tables and ${parsed.views.length} views of ${dialect.title}`);
  const skipped = scripts.flatMap(({ path, skipped }) =>
    skipped.map((each) => (path === undefined ? each : { ...each, place: { ...each.place, file: path } })),
  );
  const lostTablesFirst = ({ skipped: kind }: DdlWarning) => Number(kind !== 'table');
  const warnings = [...parsed.warnings, ...nameUnknownTypes(parsed, request), ...describeSkipped(skipped)].toSorted(
    (left, right) => lostTablesFirst(left) - lostTablesFirst(right),
  );
  const result = await convertTableDataToModel({
    ...request,
    parsed: { ...parsed, warnings },
    altered,
    droppedKeys,
    dialect,
  });
  const ownWords = isOwn ? undefined : await readOwnWords(result, request, { ...dialect, scripts });
  const droppedIds = [...(result.parts.droppedIds ?? []), ...droppedObjects.map(({ id }) => id)];
  const renamedViews = listRenamedViews({ ...request, dialect }, scripts, parsed.views);
  const renamed = [...renamedSchemas, ...(result.parts.renamed ?? []), ...renamedViews];
  const isMissing = ({ missingEntity }: ReadWarning): boolean =>
    !renamedViews.some(({ before }) => isSameName(before, missingEntity));

  return {
    ...result,
    warnings: result.warnings?.filter(isMissing).map(createPlacer(scripts)),
    parts: {
      ...result.parts,
      ...(droppedIds.length > 0 && { droppedIds }),
      ...(renamed.length > 0 && { renamed }),
    },
    ...(ownWords && { ownWords }),
    dialect: dialect.key,
    isWritten: scripts.every(({ isWritten }) => isWritten),
    containerName: findDialectOf(request.target)?.defaultSchemaName,
    ...(request.options.dialect === undefined && { readAs: dialect.title }),
  };
};

/** Creates a function that finds the only one of several scripts that knows the names in a warning. */
const createPlacer = (scripts: Scripts): ((warning: ReadWarning) => ReadWarning) => {
  const listTexts = memoize(
    ({ commands }: ReadScript) =>
      new Set<string>(
        JSON.stringify(commands)
          .toLowerCase()
          .match(/"[^"\\]*(?:\\.[^"\\]*)*"/g),
      ),
  );
  return (warning) => {
    const { place, message, names = [...message.matchAll(/"([^"]+)"/g)].map(([, name = '']) => name) } = warning;
    if (scripts.length === 1 || place?.file !== undefined) return warning;
    const known = names.map((name) => JSON.stringify(name.split('.').at(-1)).toLowerCase());
    const [only, ...others] = scripts.filter((script) => known.some((name) => listTexts(script).has(name)));
    return only?.path && others.length === 0 ? { ...warning, place: { ...place, file: only.path } } : warning;
  };
};

/** Columns become texts if neither a database nor the script, the model or the target has their type. */
const nameUnknownTypes = (
  { tableList, userDefinedTypes }: ParsedDdl,
  { target, model, earlier }: PartsRequest,
): readonly DdlWarning[] => {
  const definitions = [model.definitions?.properties, ...earlier.map((parts) => parts.definitions)];
  const known = new Set(
    [
      ...userDefinedTypes.map(({ name }) => name),
      ...definitions.flatMap((each) => each ?? []).flatMap(({ name, code }) => [name, code]),
      ...Object.keys(target.fieldConfiguration.options),
      // Of columns that a migration leaves as the model has them.
      'reference',
    ].map((name) => String(name).toLowerCase()),
  );
  const rows = tableList
    .flatMap(({ tableContent }) => tableContent.rows)
    .filter((row) => getTypeOrigin('', row) === 'unknown' && !known.has(row.type.toLowerCase()));
  const names = [...new Set(rows.map(({ type }) => `"${type}"`))];
  if (names.length === 0) return [];
  const message = `Columns of these types become texts, since no database has them, and the script doesn't create them: ${names.join(', ')}.`;
  return [{ message }];
};

/**
 * Without a default schema, a script may name the schema here and leave it out there. If it creates a table both with
 * and without one, these are two tables.
 */
const findOnlySchema = (scripts: readonly ParsedScript[]): string | undefined => {
  const [named, nameless] = [true, false].map((isNamed) =>
    scripts.flatMap(listTables).filter(({ schemaName }) => Boolean(schemaName) === isNamed),
  );
  const [only, ...others] = new Set(named?.map(({ schemaName }) => schemaName));
  const names = new Set(named?.map(({ tableName }) => tableName.toLowerCase()));
  const areTwo = nameless?.some(({ tableName }) => names.has(tableName.toLowerCase()));
  return others.length === 0 && !areTwo ? only : undefined;
};

/**
 * Reads a script in the likeliest dialect. If nobody has chosen one, and that one loses anything, others are tried, and
 * the one that loses least wins.
 */
const readScript = async (
  given: string,
  { hasOthers = false, ...choice }: DialectChoice & SharedDialect & Pick<DdlRequest, 'hasOthers'>,
): Promise<ReadScript> => {
  // Only old programs end lines with CR alone.
  const ddl = given.includes('\n') ? given : given.replaceAll('\r', '\n');
  if (ddl.startsWith('PGDMP')) throw createReadFailure(binaryDump, { title });
  const appTarget = choice.target.target.link;
  const isChosen = choice.options.dialect !== undefined;
  const likeliest = getDialect(ddl, choice);
  const readAs = async (dialect: SqlDialect): Promise<Outcome> => {
    try {
      return { dialect, script: await parseScript({ ddl, typeOfDb: dialect.key, appTarget, hasOthers }) };
    } catch (error) {
      if (!(error instanceof DdlParsingError)) throw error;
      return { dialect, error };
    }
  };
  const outcome = await readAs(likeliest);
  const created = listCreated(ddl, likeliest, outcome.script?.routines);
  const written = created.length;
  const judge = (given: Outcome): Attempt => {
    const { dialect, script } = given;
    if (!script) return { ...given, lostTables: Infinity, lost: Infinity };
    const lostTables = Math.max(0, written - countRead(script));
    return { ...given, lostTables, lost: lostTables + (isChosen ? 0 : countLostParts(script, dialect)) };
  };
  const first = judge(outcome);
  const attempts = [first];
  if (first.lost > 0) {
    for (const dialect of listOtherDialects(ddl, first)) {
      const attempt = judge(await readAs(dialect));
      attempts.push(attempt);
      if (attempt.lost === 0) break;
    }
  }
  // A reading without any table is no better than none.
  const most = Math.max(1, written);
  const best = attempts.reduce((least, each) => (each.lostTables < most && each.lost < least.lost ? each : least));
  const { dialect, script, error } = isChosen ? first : best;
  if (!script)
    throw createParsingFailure(
      error as DdlParsingError,
      dialect,
      best.script ? best.dialect : findOtherDialect(ddl, dialect.key),
    );
  const warnings = checkDialect(ddl, { first, best, isChosen, created });
  const withWarnings = (parsed: ParsedScript): ParsedScript => ({
    ...parsed,
    commands: [...warnings.map((data) => ({ type: 'warn', data }) as const), ...parsed.commands],
  });
  const readIn = async (defaultSchemaName: string) =>
    withWarnings(await parseScript({ ddl, typeOfDb: dialect.key, appTarget, hasOthers, defaultSchemaName }));
  return { ...withWarnings(script), dialect, readIn, isWritten: hasScriptHeader(ddl) };
};

const binaryDump =
  'This is a binary dump of PostgreSQL. Make a script of it first: pg_restore --schema-only --file=script.sql DUMP';

/** Puts tables without a schema into the one that the foreign keys of their scripts name. */
const placeNameless = async (scripts: Scripts): Promise<Scripts> => {
  const schemaName = findSchemaOfNameless(scripts);
  if (!schemaName) return scripts;
  const readAgain = async (script: ReadScript): Promise<ReadScript> => ({
    ...script,
    ...(await script.readIn(schemaName)),
    dialect: { ...script.dialect, defaultSchemaName: schemaName },
  });
  const [first, ...others] = scripts;
  const moved: [ReadScript, ...ReadScript[]] = [await readAgain(first)];
  for (const script of others) moved.push(await readAgain(script));
  // The other tables name their schema, and it is another one.
  return moved.flatMap(listTables).every((table) => isSameName(table.schemaName, schemaName)) ? moved : scripts;
};

const listTables = ({ commands }: ParsedScript) =>
  commands.flatMap((each) => (each.type === 'addTable' ? each.data : []));

/** `CREATE TABLE a` and `REFERENCES sales.a`: if no table names its schema, its foreign keys may. */
const findSchemaOfNameless = (scripts: Scripts): string | undefined => {
  const { defaultSchemaName } = scripts[0].dialect;
  const isUsual = (schemaName: string | undefined) => !schemaName || isSameName(schemaName, defaultSchemaName);
  const tables = scripts.flatMap(listTables);
  if (!tables.every(({ schemaName }) => isUsual(schemaName))) return undefined;

  const names = new Set(tables.map(({ tableName }) => tableName.toLowerCase()));
  const commands = scripts.flatMap((script) => script.commands);
  if (commands.some((each) => each.type === 'renameTable' && each.newSchemaName)) return undefined;
  const schemas = commands.flatMap((each) => {
    const { parentDbName = '', parentTableName } =
      each.type === 'addRelationship' ? each.data : { parentTableName: '' };
    return !isUsual(parentDbName) && names.has(parentTableName.toLowerCase()) ? parentDbName : [];
  });
  const [only, ...others] = new Set(schemas);
  return others.length === 0 ? only : undefined;
};

interface Outcome {
  readonly dialect: SqlDialect;
  readonly script?: ParsedScript;
  readonly error?: DdlParsingError;
}

interface Attempt extends Outcome {
  /** The number of tables that the script creates and that weren't read. */
  readonly lostTables: number;
  /** The same with everything else that is missing. */
  readonly lost: number;
}

/** Counts the changes of tables and the clauses that weren't read, and the columns with a type of other dialects. */
const countLostParts = ({ commands, skipped }: ParsedScript, dialect: SqlDialect): number => {
  const unread = skipped.filter((each) => !each.breaksOff && (each.isChange || each.skipped === 'clause'));
  const foreign = listColumns(commands).filter((row) => getTypeOrigin(dialect.key, row) === 'foreign');
  return unread.reduce((sum, { count }) => sum + count, foreign.length);
};

/**
 * The dialects to try next. Reading a long script takes seconds, so others are only tried if nothing would be read. A
 * less likely dialect might read one table more, with a typing error in it, and give all others worse types.
 */
const listOtherDialects = (ddl: string, { dialect, script, lostTables }: Attempt): readonly SqlDialect[] => {
  const read = script ? countRead(script) : 0;
  if (ddl.length > 3_000_000 && read > 0) return [];
  const signs = countSigns(ddl);
  const getCount = (key: string) => signs.get(key) ?? 0;
  const least = read > lostTables ? getCount(dialect.key) : 0;
  // The strict reader first: if it can read the script, the dialect is right.
  return [...new Set([...signs.keys(), 'postgres', 'mssql', 'mysql'])]
    .toSorted((left, right) => getCount(right) - getCount(left))
    .filter((key) => getCount(key) >= least && getGrammar(key) !== getGrammar(dialect.key))
    .flatMap((key) => findDialect(key) ?? [])
    .slice(0, 4);
};

/** Dialects that share a grammar can't read each other's unreadable scripts either. */
const getGrammar = (key: string): string => (key === 'yugabytedb-ysql' ? 'postgres' : key);

const countRead = ({ commands }: ParsedScript): number => commands.filter(({ type }) => type === 'addTable').length;

/** With this many signs more than the chosen dialect, another one is certain. */
const sureLead = 2;

/** Finds the dialect of a script that clearly isn't in the chosen one. */
const findOtherDialect = (ddl: string, chosen: string): SqlDialect | undefined => {
  const recognized = recognizeDialect(ddl, chosen, sureLead);
  return recognized === chosen ? undefined : findDialect(recognized);
};

interface Choice {
  readonly first: Attempt;
  readonly best: Attempt;
  /** Whether a person has chosen the first dialect. */
  readonly isChosen: boolean;
  /** The tables that the script creates. */
  readonly created: readonly string[];
}

/**
 * Warns if the dialect may be wrong. In another dialect, a routine may continue to the end of the script, with all
 * tables behind it.
 */
const checkDialect = (ddl: string, { first, best, isChosen, created }: Choice): readonly DdlWarning[] => {
  const { key, title } = first.dialect;
  const other = best.dialect.title;
  if (best !== first && !isChosen) return [];
  const likely = findOtherDialect(ddl, key);
  if (likely) {
    return [{ message: `The script looks like ${likely.title}, but was read as ${title}. Check the dialect.` }];
  }
  const written = created.length;
  const read = written - first.lostTables;
  if (best === first && written <= 2 * read) return nameLostTables(created, first.script);
  const advice = best === first ? 'Check the dialect.' : `Read as ${other}, it has ${written - best.lostTables}.`;
  return [{ message: `The script creates ${written} tables, but read as ${title} it has ${read}. ${advice}` }];
};

/** Names tables that nothing else tells of: their statements may stand inside of another one. */
const nameLostTables = (created: readonly string[], script?: ParsedScript): readonly DdlWarning[] => {
  const getOwnName = (path: string) => (path.split('.').at(-1) ?? '').replaceAll(/["`[\]]/g, '').toLowerCase();
  const commands = script?.commands ?? [];
  const known = new Set(commands.flatMap((each) => (each.type === 'addTable' ? getOwnName(each.data.tableName) : [])));
  const told = commands.flatMap((each) =>
    each.type === 'warn' && each.data.skipped === 'table' ? each.data.message : [],
  );
  const names = created.filter(
    (name) => !known.has(getOwnName(name)) && !told.some((message) => message.toLowerCase().includes(name)),
  );
  if (names.length === 0) return [];
  const message = `The script also creates tables that can't be read: ${names.join(', ')}. Check how the statements before them end.`;
  return [{ message, skipped: 'table', count: names.length }];
};

/**
 * The tables that a script creates, without those that it drops again, or that only exist in a session or a routine.
 */
const listCreated = (ddl: string, { key }: SqlDialect, routines: ParsedScript['routines'] = []): readonly string[] => {
  const left = new Set<string>();
  const { script } = repairText(ddl, key);
  const ends = [0, ...routines.map(({ end }) => end)];
  const own = ends.map((end, index) => script.slice(end, routines[index]?.offset)).join('');
  const code = withoutQuotedParts(own, key);
  const changes = code.matchAll(
    new RegExp(
      String.raw`(?:^[ \t]*|; ?)(?<!\bexplain(?:\s+plan\s+for)?\s*)(?:(create)\s+(?:(?!temp)[a-z]+\s+){0,3}?|drop\s+)table\s+(?:if\s+(?:not\s+)?exists\s+)?(?!identifier ?\(|#|(?:by|of)\s)(${anyPath})`,
      'gim',
    ),
  );
  for (const [, isCreated, name = ''] of changes) {
    if (isCreated) left.add(name.toLowerCase());
    else left.delete(name.toLowerCase());
  }
  return [...left];
};

const createParsingFailure = (
  { line, column, notParsedText, antlrMessage }: DdlParsingError,
  dialect: SqlDialect,
  other: SqlDialect | undefined,
): Error => {
  const details = { title, place: { line, column: column + 1 } };
  const isSql = other !== undefined || !antlrMessage.startsWith('no statement begins');
  if (!isSql) return createReadFailure(`This is no SQL script: ${antlrMessage}.`, details);
  const excerpt = notParsedText && `\n${notParsedText.replaceAll(/\s+/g, ' ')}`;
  const advice = other ? `It looks like ${other.title}.` : 'Check the dialect, and the script at this place.';
  return createReadFailure(
    `The script can't be read as ${dialect.title}: ${antlrMessage}. ${advice}${excerpt}`,
    details,
  );
};
