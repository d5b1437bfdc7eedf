/*
 * Turns the indexes of tables and views into CREATE INDEX statements, or into parts of a table's
 * statement if the table is in memory. hydrateIndex comes first: it drops or deactivates what the
 * server can't create, and the writers don't check this again. createIndex then picks a writer by
 * the kind of index, and adds the batches and the guard against an existing index, so the writers
 * return bare statements. An empty statement means that there is nothing to create.
 */
import { getFirstRow } from '../../../../../model/objects.ts';
import { endComment, splitIntoTokens, withoutEnclosingBrackets } from '../../expressions.ts';
import { isActive, writeKeyList, writeOptions } from '../../lists.ts';
import type { Index, KeyPart, Properties, SchemaObject, Statement } from '../../sqlObjects.ts';
import { numberOf } from '../../../../../common/readNumber.ts';
import { clause, joinFilled, when, wordOf } from '../../values.ts';
import { findObject, quote, standard, writeBatches } from './spelling.ts';
import { quoteText } from './texts.ts';

/** Only a clustered columnstore needs no columns, since it contains them all. */
export const hydrateIndex = (index: Index): Index | undefined => {
  // Without keys, a row index would end up with empty brackets, so it is dropped here.
  const { indxType, clusteredIndx } = index.properties;
  if (index.keys.length === 0 && !(clusteredIndx && wordOf(indxType) === 'COLUMNSTORE')) return undefined;
  // The conditions of an index can only be joined by AND.
  const isRefused = !index.foreign && splitIntoTokens(index.filterExpression).some((token) => /^or$/i.test(token));
  // The condition a = 1 OR b = 2 turns the index off and leaves the reason in foreign. An index
  // that has such a reason already keeps it.
  return isRefused ? { ...index, isActivated: false, foreign: 'OR in the condition of an index' } : index;
};

/** Writes an index of a table or a view. If the owner is only created when it is missing, so is the index. */
export const createIndex = (index: Index, owner: SchemaObject): string => {
  // The owner decides before the kind does: a table in memory never gets a columnstore or spatial
  // statement here. A kind without a writer of its own becomes a row index.
  const write = isInMemory(owner)
    ? addIndexInMemory
    : (writers.get(wordOf(index.properties['indxType'])) ?? createRowIndex);
  const statement = write(index, owner);
  if (!statement || !owner.properties.ifNotExist) return statement && writeBatches(statement);
  // The name of an index is only unique within its table or view, so the guard looks for both.
  const existing = findObject(standard.getFullName(owner), 'indexes');
  return writeBatches(statement, [], `${existing} AND name = ${quoteText(index.name)}`);
};

/** Such a table has its indexes in its own statement, and gets others by changes of the table. */
export const isInMemory = ({ properties }: Pick<SchemaObject, 'properties'>): boolean =>
  Boolean(properties.memory_optimized);

/**
 * The list holds one statement or none, so joining it gives either that statement or an empty
 * text.
 */
const addIndexInMemory = (index: Index, owner: SchemaObject): string =>
  createMemoryOptimizedIndex(index)
    .map(({ statement }) => `ALTER TABLE ${standard.getFullName(owner)} ADD ${statement}`)
    .join('');

/** Writes an index within the table's statement. */
export const createMemoryOptimizedIndex = ({ name, keys, properties, isActivated }: Index): readonly Statement[] => {
  const columns = writeKeyList(keys, { write: writeIndexKey, isParentActivated: isActivated });
  const statement = `INDEX ${quote(name)}${when(properties['uniqueIndx'], ' UNIQUE')} NONCLUSTERED (${columns})`;
  // An index without keys gives an empty list, so that the table's statement gets no empty
  // brackets.
  return keys.length > 0 ? [{ statement, isActivated }] : [];
};

export const writeIndexKey = ({ name, type }: KeyPart): string => quote(name) + when(type === 'descending', ' DESC');

const writeName = ({ name }: KeyPart): string => quote(name);

/**
 * Empty parts vanish when the lines are joined. INCLUDE depends on an active column, not just on
 * any, since a list with nothing but deactivated columns would be empty for the server.
 */
const createRowIndex = (index: Index, owner: SchemaObject): string => {
  const { keys, include, properties } = index;
  const isParentActivated = owner.isActivated && index.isActivated;
  const kind = when(properties['uniqueIndx'], ' UNIQUE') + when(properties['clusteredIndx'], ' CLUSTERED');
  const included = writeKeyList(include, { write: writeName, separator: ',', isParentActivated });
  return joinFilled(
    [
      `CREATE${kind} INDEX ${writeHead(index, owner)} (${writeKeyList(keys, { write: writeIndexKey, isParentActivated })})`,
      when(include.some(isActive), `INCLUDE (${included})`),
      clause('WHERE ', writeCondition(index.filterExpression)),
      writeOptions(getRelationOptionsIndex(properties), { depth: 1 }),
    ],
    '\n\t',
  );
};

/**
 * Writes a columnstore index. It has no order, and few of the options. A clustered one contains all columns, and lists
 * none.
 */
const createColumnStoreIndex = (index: Index, owner: SchemaObject): string => {
  const { keys, properties } = index;
  // A row compression such as PAGE is left out, because a columnstore only takes COLUMNSTORE or
  // COLUMNSTORE_ARCHIVE.
  const options = [
    clause('COMPRESSION_DELAY = ', numberOf(properties['COMPRESSION_DELAY']) || ''),
    when(wordOf(properties['DATA_COMPRESSION']).startsWith('COLUMNSTORE'), getDataCompression(properties)),
  ];
  const isParentActivated = owner.isActivated && index.isActivated;
  const head = `COLUMNSTORE INDEX ${writeHead(index, owner)}`;
  const parts = properties['clusteredIndx']
    ? [`CREATE CLUSTERED ${head}`]
    : [
        `CREATE ${head} (${writeKeyList(keys, { write: writeName, isParentActivated })})`,
        clause('WHERE ', writeCondition(index.filterExpression)),
      ];
  return joinFilled([...parts, writeOptions(options, { depth: 1 })], '\n\t');
};

const createSpatialIndex = (index: Index, owner: SchemaObject): string => {
  const { keys, properties } = index;
  // A spatial index covers exactly one column. If all keys are deactivated, the first one still
  // serves, so that the statement has a column to show.
  const column = keys.find(isActive) ?? keys[0];
  if (!column) return '';

  const grids = getFirstRow(properties['grids']);
  const box = getFirstRow(properties['boundingBox']);
  const levels = ['LEVEL_1', 'LEVEL_2', 'LEVEL_3', 'LEVEL_4'].map((level) =>
    clause(`${level} = `, wordOf(grids[level])),
  );
  const corners = ['XMIN', 'YMIN', 'XMAX', 'YMAX'].map((corner) => clause(`${corner}=`, numberOf(box[corner])));
  // GRIDS and BOUNDING_BOX have brackets of their own inside the list of options, so they are
  // written as nested lists first and then joined with the others.
  const options = [
    writeOptions([joinFilled(levels, ', ')], { opening: 'GRIDS =', depth: 1 }),
    writeOptions([joinFilled(corners, ',')], { opening: 'BOUNDING_BOX =', depth: 1 }),
    clause('MAXDOP = ', numberOf(properties['MAXDOP']) || ''),
    when(properties['DROP_EXISTING'], 'DROP_EXISTING = ON'),
    when(properties['SORT_IN_TEMPDB'], 'SORT_IN_TEMPDB = ON'),
    clause('CELLS_PER_OBJECT = ', numberOf(properties['CELLS_PER_OBJECT']) || ''),
    ...getRelationOptionsIndex(properties),
  ];
  const head = `CREATE SPATIAL INDEX ${writeHead(index, owner)} (${writeName(column)})`;
  return joinFilled([head, clause('USING ', wordOf(properties['using'])), writeOptions(options)], '\n');
};

/**
 * isRowIndex reads these keys too. A kind that is added here stops being a row index, and
 * hydrateView no longer considers it for the clustered index of a view.
 */
const writers = new Map([
  ['COLUMNSTORE', createColumnStoreIndex],
  ['SPATIAL', createSpatialIndex],
]);

/** Whether the index is neither a columnstore nor spatial. */
export const isRowIndex = ({ properties }: Index): boolean => !writers.has(wordOf(properties['indxType']));

const writeHead = ({ name }: Index, owner: SchemaObject): string => `${quote(name)} ON ${standard.getFullName(owner)}`;

/** A column alone isn't a condition here, as it is in PostgreSQL. */
export const writeCondition = (expression: string): string => {
  // Enclosing brackets go first, so that ([IsOpen]) is recognized as a lone column and becomes
  // [IsOpen] = 1. A condition such as a > 5 doesn't match the pattern and keeps its wording.
  const filter = withoutEnclosingBrackets(expression);
  return /^(?:\w+|\[[^\]]+\])$/.test(filter) ? `${filter} = 1` : endComment(filter);
};

const getRelationOptionsIndex = (properties: Properties): readonly string[] => {
  const on = (option: string): string => when(properties[option], `${option} = ON`);
  // Locks are allowed by default, so only an explicit false is written. A missing value leaves the
  // choice to the server.
  const off = (option: string): string => when(properties[option] === false, `${option} = OFF`);
  return [
    on('PAD_INDEX'),
    clause('FILLFACTOR = ', numberOf(properties['FILLFACTOR']) || ''),
    when(properties['uniqueIndx'], on('IGNORE_DUP_KEY')),
    ...['STATISTICS_NORECOMPUTE', 'STATISTICS_INCREMENTAL'].map(on),
    ...['ALLOW_ROW_LOCKS', 'ALLOW_PAGE_LOCKS'].map(off),
    on('OPTIMIZE_FOR_SEQUENTIAL_KEY'),
    getDataCompression(properties),
  ];
};

const getDataCompression = (properties: Properties): string => {
  const compression = wordOf(properties['DATA_COMPRESSION']);
  // NONE is what the server does anyway, so it isn't written.
  return when(compression !== 'NONE', clause('DATA_COMPRESSION = ', compression));
};
