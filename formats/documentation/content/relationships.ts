/*
 * Builds the chapters for relationships and for edges. Each chapter opens with a table of the ends
 * of its lines, followed by a section for each line with its sketch, its properties and, for an
 * edge, its own fields. The table links to these sections by the id of the line, so both must use
 * the same id. Lines are handled through mapInTurn, with step and log reporting progress.
 */
import { getConfigStructureByItemAndCategory } from '../../../config/levels/itemProperties.ts';
import type { TreeItem } from '../../../model/field.ts';
import { findInLists, indexById } from '../../../model/indexById.ts';
import type { RelationshipRecord } from '../../../model/relationship.ts';
import { filterRelationshipProperties } from '../../../modelling/pane/combineProperties.ts';
import type { Section, Table, Value } from '../outline.ts';
import { shelve } from '../shelf.ts';
import { describeStructure, getListings } from './objects.ts';
import { drawRelationship } from './pictures.ts';
import { getEndNames, getHolder, getPropertyRows } from './propertyRows.ts';
import { mapInTurn, type Scope } from './scope.ts';
import { getDescription, toTable } from './tabs.ts';

/** A chapter for relationships, and one for edges if the target has both. */
export const describeRelationships = async (scope: Scope): Promise<readonly Section[]> => {
  const { say, log } = scope;
  const chapters = await mapInTurn(kinds, async ([kind, title, label]): Promise<readonly Section[]> => {
    const lines = scope[kind];
    log?.('info', `${lines.length > 0 ? 'Started ' : 'Skip    '} | render ${kind}`);
    if (lines.length === 0) return [];

    const sections = await mapInTurn(lines, (line) => describeRelationship(scope, line, say(label)));
    log?.('info', `Finished | render ${kind}`);
    return [{ rank: 'chapter', title: say(title), blocks: [listEnds(scope, lines, say(label))], sections }];
  });
  return chapters.flat();
};

/**
 * The first entry is both the name of the list on the scope and the word in the log; the other two
 * are text keys for the chapter's title and for a single line.
 */
const kinds = [
  ['relationships', 'DOCUMENTATION___RELATIONSHIPS', 'DOCUMENTATION___RELATIONSHIP'],
  ['edges', 'DOCUMENTATION___EDGE_RELATIONSHIPS', 'DOCUMENTATION___EDGE_RELATIONSHIP'],
] as const;

const listEnds = (scope: Scope, lines: readonly RelationshipRecord[], label: string): Table => {
  const { model, say, nameOf } = scope;
  // One line that is not at entity level is enough to give the table its field columns.
  const hasFields = lines.some(({ level }) => level !== 'entity');
  const describeEnd = (line: RelationshipRecord, end: 'parent' | 'child'): readonly Value[] => {
    // An end may be a definition instead of an entity; one that is found in neither list leaves an
    // empty cell.
    const entity = findInLists<TreeItem>(
      [model.collections, model.definitions?.properties],
      line[`${end}Collection`] ?? '',
    );
    // A line at entity level still gets an empty cell in a table with fields, since cells must
    // match the columns: 5 with fields, 3 without.
    const fields = line.level === 'entity' ? '' : getEndNames(scope, line[`${end}Field`]);
    return [entity ? { text: nameOf(entity), linkTo: entity.id } : '', ...(hasFields ? [fields] : [])];
  };
  const rows = lines.map((line) => ({
    cells: [{ text: nameOf(line), linkTo: line.id }, ...describeEnd(line, 'parent'), ...describeEnd(line, 'child')],
  }));
  const ends = ['PARENT_COLLECTION', 'PARENT_FIELD', 'CHILD_COLLECTION', 'CHILD_FIELD'] as const;
  const columns = ends.filter((key) => hasFields || !key.endsWith('FIELD')).map((key) => say(`DOCUMENTATION___${key}`));
  return { kind: 'table', columns: [label, ...columns], rows };
};

const describeRelationship = async (scope: Scope, line: RelationshipRecord, label: string): Promise<Section> => {
  const { target, model, options, say } = scope;
  const title = scope.nameOf(line);
  await scope.step(title);
  scope.log?.('debug', `Render relationship [${title}][${line.id}]`);
  const all = getConfigStructureByItemAndCategory({ target, item: {}, category: 'relationship' });
  // The section's blocks come from getDescription, so a row for the description would repeat it.
  const descriptors = filterRelationshipProperties(target, all).filter(
    ({ fieldKeyword }) => fieldKeyword !== 'description',
  );
  // The path of a single id lets nameValue recognise an edge and resolve ids in its text
  // properties.
  const rows = options.properties === 'NONE' ? [] : getPropertyRows(getHolder(scope, line, [line.id]), descriptors);

  const sketch = drawRelationship(scope, line);
  const parts: readonly Section[] = [
    ...(sketch.length > 0 ? [{ rank: 'part', title: say('DOCUMENTATION___DIAGRRAM'), blocks: sketch } as const] : []),
    { rank: 'part', title: say('DOCUMENTATION___PROPERTIES'), blocks: toTable(scope, rows) },
    ...(indexById(model.graphConnections).has(line.id) ? describeStructure(scope, [line.id], title) : []),
    ...getListings(scope, line.id),
  ];
  const sections = parts.map((part) => ({ ...part, owner: title }));
  return shelve(scope.shelf, { id: line.id, rank: 'object', label, title, blocks: getDescription(line), sections });
};
