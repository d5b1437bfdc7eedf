/*
 * Writes CSV files that show which type of each target a polyglot type is converted to. The types
 * form the rows, and each map is a column with its key and its converted types. One function
 * builds the rows for the files of single maps and for the combined one.
 */
import { join } from 'node:path';
import { writeCsv } from '../../../common/csv.ts';
import { cleanFileName } from '../../../common/fileName.ts';
import { writeWholeFile } from '../../files/writeWholeFile.ts';
import { defineCommand } from '../defineCommand.ts';

const columnWidth = 50;

export const command = defineCommand({
  description: 'Writes a table for each target: which of its types each type of polyglot models becomes.',
  options: {
    path: { kind: 'folder', isRequired: true, description: 'The folder that gets the tables.' },
    saveAsSingleMap: { kind: 'flag', description: 'Also writes all of them side by side, as VodaravoToTarget.csv.' },
  },
  run: async ({ options: { path, saveAsSingleMap }, output, openWindow }) => {
    const { targets } = (await openWindow()).getState();
    const { getPolyglotTarget } = await import('../../../ui/store/targets.ts');
    const polyglotTarget = getPolyglotTarget({ targets });
    const { getTypeMaps } = await import('../../../modelling/polyglot/converting/typeMaps.ts');
    const { types, maps } = getTypeMaps(polyglotTarget, [...targets.values()]);
    // Types and mapped types belong together by index. With the types `a` and `b` and a column
    // `['X', ['c']]`, the rows below the header are `a, c` and `b` with an empty cell.
    const tabulate = (columns: readonly (readonly [string, readonly string[]])[]) => [
      [polyglotTarget.target.name, ...columns.map(([key]) => key)],
      ...types.map((type, index) => [type, ...columns.map(([, mapped]) => mapped[index] ?? '')]),
    ];

    const write = (name: string, text: string) => writeWholeFile(join(path, name), text, { chosen: { folder: path } });
    for (const column of maps) {
      // Plugins name their targets and versions.
      const name = cleanFileName(column[0]);
      await write(`${name}.csv`, writeCsv(tabulate([column])));
    }
    if (saveAsSingleMap) {
      // Cells are padded to 50 characters so that the columns line up. Longer ones aren't cut.
      const lines = tabulate([...maps]).map((row) => row.map((cell) => cell.padEnd(columnWidth)).join(','));
      await write('VodaravoToTarget.csv', lines.join('\n'));
    }
    output.report('Type maps are written.');
  },
});
