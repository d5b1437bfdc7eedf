/*
 * Turns the tabs of a properties pane into document sections by reading an item's values through a
 * holder. A tab becomes either one table of properties or, if its only property is a list of
 * records, a section with a subsection or table row for each record. Tabs without rows or records
 * vanish, so callers needn't check for empty sections. The small helpers at the end build blocks
 * on their own and follow the same rule of returning an empty list when there is nothing to show.
 */
import type { ConfigTab, LevelConfig } from '../../../config/descriptors/levelConfig.ts';
import { listKeywords } from '../../../config/levels/listKeywords.ts';
import { findNameProperty } from '../../../config/levels/textProperties.ts';
import type { PropertyDescriptor } from '../../../config/descriptors/propertyDescriptor.ts';
import type { TreeItem } from '../../../model/field.ts';
import type { IdPath } from '../../../model/ids.ts';
import type { Block, PropertyRow, Section } from '../outline.ts';
import { getHolder, getPropertyRows, getRecords, readValue, showValue, type Holder } from './propertyRows.ts';
import type { Scope } from './scope.ts';

interface TabbedItem {
  readonly item: TreeItem;
  readonly path: IdPath;
  readonly tabs: LevelConfig;
}

/** A section for each tab of the properties pane that has content. */
export const describeTabs = (scope: Scope, { item, path, tabs }: TabbedItem): readonly Section[] => {
  const holder = getHolder(scope, item, path);
  // The description is below the heading.
  const [first, ...others] = tabs;
  const details = first?.structure.filter(({ fieldKeyword }) => fieldKeyword !== 'description') ?? [];

  // The first tab is rebuilt with a new title and without its own `documentation` flag, so the
  // filter below can only drop the later tabs.
  return [{ tabName: scope.say('DOCUMENTATION___PROPERTIES'), structure: details }, ...others]
    .filter((tab: ConfigTab) => tab.documentation !== false)
    .flatMap((tab) => describeTab(holder, tab));
};

/** These belong to an entity like its fields, so they stay if the option leaves out properties. */
const structural: ReadonlySet<unknown> = new Set([...listKeywords.indexes, 'collectionUsers', 'sharding']);

const describeTab = (holder: Holder, { tabName: title, structure: all }: ConfigTab): readonly Section[] => {
  const { scope } = holder;
  const structure =
    scope.options.properties === 'NONE' ? all.filter(({ fieldKeyword }) => structural.has(fieldKeyword)) : all;
  // This counts what is left after the filter above, so a tab with several properties is also
  // shown as a list if just one structural property with a structure remains.
  const list = structure.length === 1 && structure[0]?.structure ? structure[0] : undefined;
  if (list && list.fieldType !== 'block') return describeList(holder, title, list);

  const blocks = toTable(scope, getPropertyRows(holder, structure));
  return blocks.length > 0 ? [{ rank: 'part', title, blocks }] : [];
};

const describeList = (holder: Holder, title: string, list: PropertyDescriptor): readonly Section[] => {
  const { scope } = holder;
  const { fieldKeyword, fieldName = '', structure = [] } = list;
  // Each record replaces the values in a copy of the holder, so the same readers work for a record
  // as for the whole item.
  const holders = getRecords(holder, list).map((values) => ({ ...holder, values }));
  const [first] = holders;
  if (!first) return [];

  // Only the first record counts here, and the section is left out if its key is empty.
  if (fieldKeyword === 'sharding') {
    const blocks = toTable(scope, getPropertyRows(first, structure), title);
    return first.values['key'] ? [{ rank: 'part', title, blocks }] : [];
  }
  if (fieldKeyword === 'collectionUsers' || fieldKeyword === 'users') {
    const rows = holders.map((user) => ({ cells: structure.map((property) => readValue(user, property)) }));
    return [
      {
        rank: 'part',
        title,
        blocks: [{ kind: 'table', columns: structure.map((each) => each.fieldName ?? ''), rows }],
      },
    ];
  }
  const sections = holders.map((row, index): Section => {
    // The title falls back from `name` to the structure's name property and then to the position,
    // so a second record without any name is titled "2".
    const name =
      showValue(row.values['name'] || row.values[findNameProperty(structure)?.fieldKeyword ?? '']) || String(index + 1);
    return {
      rank: 'part',
      label: fieldName,
      title: name,
      blocks: toTable(scope, getPropertyRows(row, structure), name),
    };
  });
  return [{ rank: 'part', title, sections }];
};

export const toTable = (
  { say }: Scope,
  rows: readonly PropertyRow[],
  name = say('DOCUMENTATION___VALUE'),
): readonly Block[] =>
  rows.length > 0 ? [{ kind: 'properties', columns: [say('DOCUMENTATION___PROPERTY'), name], rows }] : [];

export const getDescription = (item: Readonly<Record<string, unknown>>): readonly Block[] => {
  // A description of nothing but spaces counts as missing.
  const markdown = showValue(item['description']).trim();
  return markdown ? [{ kind: 'prose', markdown }] : [];
};

/** For objects with content of their own before their numbered sections, such as a container before its entities. */
export const withoutNumbers = (sections: readonly Section[]): readonly Block[] =>
  sections.flatMap(({ title, blocks = [], sections: inner = [] }) => [
    { kind: 'caption', text: title } as const,
    ...blocks,
    ...inner.flatMap((section) => section.blocks ?? []),
  ]);
