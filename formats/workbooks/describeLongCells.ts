/*
 * Builds the question shown before an export with texts beyond the length limit of a cell. The
 * properties are first gathered by the displayed name of their sheet, and then listed twice in the
 * message, with different link words. Singular or plural wording depends on that gathered list.
 */
import type { TargetConfigs } from '../../config/target.ts';
import { attributeSheets } from './columns.ts';
import { longestCell } from './sheet.ts';
import { getSheetNames } from './sheetNames.ts';
import type { LongCells } from './writeWorkbook.ts';

/** Asks whether to continue if a spreadsheet would cut off some texts. Nothing if none is too long. */
export const describeLongCells = (target: TargetConfigs, longCells: LongCells): string | undefined => {
  const names = getSheetNames(target);
  const listed = new Map<string, ReadonlySet<string>>();
  for (const [sheet, titles] of longCells) {
    // The options have the properties of all attributes under this name.
    const name = names[attributeSheets.has(sheet) ? 'entityAttributes' : sheet];
    // Attribute sheets share one name, so the first of them provides the titles and the others add
    // no second entry.
    if (!listed.has(name)) listed.set(name, titles);
  }
  const [first] = listed.values();
  if (!first) return undefined;

  // Two sheets with one property each already need the plural.
  const isOne = listed.size === 1 && first.size === 1;
  const subject = isOne ? 'the property' : 'the properties';
  // With "Code" and "Notes" on a sheet named "Views", `list('for')` gives `"Code", "Notes" for
  // views`; further sheets follow after "and".
  const list = (link: string): string =>
    [...listed]
      .map(([name, titles]) => `${[...titles].map((title) => `"${title}"`).join(', ')} ${link} ${name.toLowerCase()}`)
      .join(' and ');
  return [
    `We detected that ${subject} ${list('of some')} ${isOne ? 'has' : 'have'} a length that exceeds the maximum ${longestCell} characters allowed in a single Excel cell.`,
    'If you plan to perform bulk changes and import back into Quorvelan, Excel will truncate the property, leading to loss of information.',
    `We strongly suggest to Cancel now, then restart the process and deselect ${subject} ${list('for')} in Options, unless the output is not handled with Excel.`,
  ].join('\n');
};
