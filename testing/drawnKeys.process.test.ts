/*
 * A person's mouse draws relationships between the nine tables of a hospital, and a real database
 * tells which foreign keys came of them. The tables are laid out in a grid and opened in a window,
 * where each line is dragged from one place to another. The resulting model is written as DDL and
 * run in Postgres, whose catalogue must list exactly the expected keys. At the end a column is
 * renamed, and the script copied from the window must show the new name.
 */
import { cpSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { headerHeight, rowHeight, rowsTop } from '../diagrams/scene/boxGeometry.ts';
import { emptyLayout } from '../model/layout.ts';
import type { Model } from '../model/model.ts';
import { writeDdl } from './exampleDdl.ts';
import { examplePluginFolder, exampleTarget } from './examplePlugin.ts';
import { openWindowOn } from './openWindowOn.ts';
import { startPostgres } from './postgres.ts';
import { readTable } from './typedTables.ts';

// The example plugin has to be in the home folder before a window opens. Both variables are set
// because Windows names that folder by USERPROFILE and other systems by HOME.
beforeAll(() => {
  const home = join(process.env['TMPDIR'] ?? '', 'home');
  cpSync(examplePluginFolder, join(home, '.quorvelan', 'plugins', 'plainsql'), { recursive: true });
  for (const name of ['HOME', 'USERPROFILE']) vi.stubEnv(name, home);
});

/**
 * Columns of the primary key stand before the bar and the others after it, so a bed is known by
 * ward_id and bed_no together.
 */
const tables = [
  'ward: id int | name, head',
  'bed: ward_id int, bed_no int | kind',
  'staff: id int | name, manager',
  'doctor: id int | licence',
  'patient: id uniqueidentifier | name',
  'stay: id bigint | patient_id, arrived datetime',
  'operation: id int | planned datetime, surgeon',
  'invoice: id int | total money',
  'invoice_item: invoice_id int, line_no int | price decimal',
];

/** Each line is drawn with the mouse, from a key or, with Ctrl, from the column that refers to one. */
const lines = [
  { from: 'ward.id', to: 'bed', key: 'bed FOREIGN KEY (ward_id) REFERENCES ward(id)' },
  { from: 'staff.id', to: 'ward.head', key: 'ward FOREIGN KEY (head) REFERENCES staff(id)' },
  { from: 'staff.id', to: 'staff.manager', key: 'staff FOREIGN KEY (manager) REFERENCES staff(id)' },
  { from: 'staff.id', to: 'staff', key: 'staff FOREIGN KEY (parent_id) REFERENCES staff(id)' },
  { from: 'staff.id', to: 'doctor.id', key: 'doctor FOREIGN KEY (id) REFERENCES staff(id)' },
  { from: 'patient.id', to: 'stay.patient_id', key: 'stay FOREIGN KEY (patient_id) REFERENCES patient(id)' },
  { from: 'bed.bed_no', to: 'stay', key: 'stay FOREIGN KEY (ward_id, bed_no) REFERENCES bed(ward_id, bed_no)' },
  { from: 'stay.id', to: 'operation', key: 'operation FOREIGN KEY (stay_id) REFERENCES stay(id)' },
  { from: 'doctor.id', to: 'operation', key: 'operation FOREIGN KEY (doctor_id) REFERENCES doctor(id)' },
  { from: 'doctor.id', to: 'operation', key: 'operation FOREIGN KEY (doctor_id_1) REFERENCES doctor(id)' },
  { from: 'operation.surgeon', to: 'doctor', key: 'operation FOREIGN KEY (surgeon) REFERENCES doctor(id)' },
  { from: 'stay.id', to: 'invoice', key: 'invoice FOREIGN KEY (stay_id) REFERENCES stay(id)' },
  { from: 'invoice.id', to: 'invoice_item', key: 'invoice_item FOREIGN KEY (invoice_id) REFERENCES invoice(id)' },
];

test('the lines of a hospital become the foreign keys that were meant', { timeout: 180_000 }, async () => {
  const collections = tables.map(readTable);
  const model: Model = { id: 'model', appTarget: exampleTarget.target.link, modelName: 'Hospital', collections };
  const boxes = collections.map(({ id }, place) => {
    // Three boxes stand in a row. The patient table has place 4, so it gets x = 100 + 1 * 340 =
    // 440 and y = 100 + 1 * 220 = 320.
    const [x, y] = [100 + (place % 3) * 340, 100 + Math.floor(place / 3) * 220];
    return { id, x, y, width: 240, height: 110 };
  });
  const { page, person, close } = await openWindowOn({ model, layout: { ...emptyLayout, erd: boxes } }, exampleTarget);
  onTestFinished(close);
  await page.setViewport({ width: 1800, height: 1000 });
  await person.press('Control+0');
  // The ward's box is at 100, 100 in the layout, so its place on the screen serves as origin for
  // all others, less those 100. Layout units are added to pixels one to one, which holds only at a
  // scale of one.
  const origin = await person.findBox('ward');

  /** Where a table's name or a column stands now, and how far it is to the dot beside the box. */
  const findPlace = async (end: string) => {
    // The document is read anew for each place, since earlier lines may have added columns.
    const { model: present, layout } = await person.getDocument();
    const [table = ''] = end.split('.');
    // A bare table name such as "bed" matches no column id and gives -1, which stands for the
    // header.
    const row =
      present.collections?.find(({ id }) => id === table)?.properties?.findIndex(({ id }) => id === end) ?? -1;
    const { x, y, width } = layout.erd.find(({ id }) => id === table)!;
    const level = row < 0 ? headerHeight / 2 : rowsTop + (row + 0.5) * rowHeight;
    return { x: origin.x + x - 100 + 60, y: origin.y + y - 100 + level, toDot: width - 60 + 9 };
  };
  const draw = async (from: string, to: string) => {
    const start = await findPlace(from);
    // Both places are found before the mouse moves, so the drag itself can't shift its own target.
    const end = await findPlace(to);
    await person.point(start);
    // The surgeon column is the referring side, so Ctrl has to be down before the drag begins and
    // stay down until it ends.
    if (from === 'operation.surgeon') await page.keyboard.down('Control');
    await person.drag({ x: start.x + start.toDot, y: start.y }, end);
    await page.keyboard.up('Control');
  };

  // A line that is drawn and deleted again must leave no relationship, so the keys found later
  // come from the list alone.
  await draw('ward.id', 'bed.kind');
  await person.press('Escape');
  await person.press('Delete');
  expect((await person.getDocument()).model.relationships).toEqual([]);
  // The lines are drawn one after another because names depend on the order: the first from doctor
  // to operation adds doctor_id, and the second finds that taken and adds doctor_id_1.
  for (const { from, to } of lines) await draw(from, to);

  const database = await startPostgres();
  await database.exec(await writeDdl((await person.getDocument()).model, { format: 'redshift' }));
  const { rows } = await database.query<{ readonly key: string }>(
    `SELECT conrelid::regclass || ' ' || pg_get_constraintdef(oid) AS key FROM pg_constraint WHERE contype = 'f'`,
  );
  // The catalogue promises no order, so both lists are sorted. Duplicates and surplus keys would
  // still show.
  expect(rows.map(({ key }) => key).toSorted()).toEqual(lines.map(({ key }) => key).toSorted());

  // Leaving the field begins a new script, and the same click copies that.
  await person.click('Target Script');
  await person.see('Copy to clipboard');
  await (await page.waitForSelector('.object-tree .tree-row[title="licence"]'))!.click();
  await person.click('Name');
  // Selecting the whole old name first makes the typed one replace it instead of being added to
  // it.
  await person.press('Control+a');
  await person.type('permit');
  await person.click('Copy to clipboard');
  // Copying may end after the click returns, so the clipboard is asked repeatedly.
  await expect.poll(() => page.evaluate(() => navigator.clipboard.readText())).toContain('[permit]');
});
