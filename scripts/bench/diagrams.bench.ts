/*
 * Times the `revengdiagram` command on two generated inputs of the same shape: 5000 tables which
 * form a tree through foreign keys, once as Mermaid text and once as a PowerDesigner file. Each
 * measure first builds its text in memory, then `importDiagram` writes it to a new temporary
 * folder and runs the command there as a child process. Only that process is timed, including its
 * start.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { object, refer, writeFile } from '../../testing/powerDesignerFile.ts';
import { formatTime, type Measure } from './measure.ts';

const tableCount = 5000;
const numbers = Array.from({ length: tableCount }, (_, number) => number);

/**
 * Table `number` belongs to table `number >> 1`: t1 to t0, t2 and t3 to t1, t4 and t5 to t2. Table
 * 0 gets no line, since it would be its own parent.
 */
const writeMermaid = (): string =>
  [
    'erDiagram',
    ...numbers.map((number) => `  t${number} { int id PK\n int other FK\n varchar(40) name "What it is called" }`),
    ...numbers.slice(1).map((number) => `  t${number >> 1} ||--o{ t${number} : has`),
  ].join('\n');

const writePowerDesigner = (): string => {
  const columns = (number: number) => [
    object('Column', `id${number}`, { DataType: 'int' }),
    object('Column', `other${number}`, { DataType: 'int' }),
    object('Column', `name${number}`, { DataType: 'varchar(40)' }),
  ];
  const tables = numbers.map((number) =>
    object(
      'Table',
      `t${number}`,
      {},
      {
        Columns: columns(number),
        Keys: [object('Key', `key${number}`, {}, { 'Key.Columns': refer('Column', `id${number}`) })],
        PrimaryKey: refer('Key', `key${number}`),
      },
    ),
  );
  // Builds the same tree as `writeMermaid`, so that the two times can be compared.
  const references = numbers.slice(1).map((number) => {
    const parent = number >> 1;
    const child = number;
    // Inside this callback, `join` is the pair of columns and hides the path function of that
    // name.
    const join = { Object1: refer('Column', `id${parent}`), Object2: refer('Column', `other${child}`) };
    return object(
      'Reference',
      `r${number}`,
      { Cardinality: '0..*' },
      {
        ParentTable: refer('Table', `t${parent}`),
        ChildTable: refer('Table', `t${child}`),
        Joins: [object('ReferenceJoin', `j${number}`, {}, join)],
      },
    );
  });
  return writeFile('PDM', { Tables: tables, References: references });
};

/**
 * A command that exits with an error makes `execFileSync` throw, so a failed import yields no
 * time.
 */
const importDiagram = (source: string, fileName: string, text: string): string => {
  const home = mkdtempSync(join(tmpdir(), 'bench-'));
  writeFileSync(join(home, fileName), text);
  const words = [
    'revengdiagram',
    '--source',
    source,
    '--target',
    'Vodaravo',
    '--file',
    fileName,
    '--model',
    'model.json',
  ];
  const start = performance.now();
  const program = join(import.meta.dirname, '../../main/start.js');
  // The file names in `words` are relative, so they depend on `cwd`. With `HOME` set as well, the
  // command sees the temporary folder as the user's home.
  execFileSync(process.execPath, [program, ...words], { cwd: home, env: { ...process.env, HOME: home } });
  const time = performance.now() - start;
  rmSync(home, { recursive: true });
  return formatTime(time);
};

export const measures: readonly Measure[] = [
  {
    name: `revengdiagram of ${tableCount} entities in a Mermaid diagram`,
    run: async () => importDiagram('mermaid', 'shop.mmd', writeMermaid()),
  },
  {
    name: `revengdiagram of ${tableCount} tables in a PowerDesigner file`,
    run: async () => importDiagram('powerdesigner', 'shop.pdm', writePowerDesigner()),
  },
];
