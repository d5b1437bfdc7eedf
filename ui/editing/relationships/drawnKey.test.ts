/*
 * Draws lines between tables in a real window store and checks which foreign keys come out of
 * them. Most cases are written as text: `readTable` turns a row into a table, `draw` dispatches
 * `connectFields` for each line, and `describeKeys` turns the resulting relationships back into
 * text to compare. The other tests build their stores by hand, for what that notation can't
 * express: JSON parts, column attributes, references and cardinalities. A run over seeded random
 * tables then checks the general rule that a drawn key has no fault beyond a few expected kinds.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../../config/builtInTargets.ts';
import { builtInRegistry, setConfigsByTarget } from '../../../config/registry/targetRegistry.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Field } from '../../../model/field.ts';
import type { Model } from '../../../model/model.ts';
import type { IdPath } from '../../../model/ids.ts';
import { getFieldPaths, type RelationshipRecord } from '../../../model/relationship.ts';
import { changeField } from '../../../modelling/edits/fieldTree.ts';
import { getField } from '../../../modelling/items/newFields.ts';
import { deleteRelationshipLinks } from '../../../modelling/items/relationshipLinks.ts';
import { getItemByPath } from '../../../modelling/navigation.ts';
import { findKeyFault } from '../../../modelling/relationships/keyFault.ts';
import { writeDdl } from '../../../testing/exampleDdl.ts';
import { exampleTarget as target } from '../../../testing/examplePlugin.ts';
import { entity, field, modelOf, referTo } from '../../../testing/documentModels.ts';
import { createPicker } from '../../../testing/edits/chance.ts';
import { readTable } from '../../../testing/typedTables.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import type { WindowServices } from '../../store/services.ts';
import { targetsChanged } from '../../store/targets.ts';
import { createWindowStore, type WindowStore } from '../../store/store.ts';
import { editFields } from '../fields/editFields.ts';
import { changeForeignOfField } from '../fields/foreignKeys.ts';
import { connectFields } from './connectFields.ts';

/**
 * The services are an empty object, so an action that reaches for one finds `undefined`. The
 * target has to be registered after the store exists and before a line is drawn, as
 * `connectFields` asks the state for its target, and the model names that just by its link.
 */
const startWith = (collections: readonly Entity[]): WindowStore => {
  const mainModel: Model = { id: 'model', appTarget: target.target.link, modelName: 'Hospital', collections };
  const store = createWindowStore({ services: {} as WindowServices, isChecked: true, preloadedState: { mainModel } });
  store.dispatch(targetsChanged(setConfigsByTarget(builtInRegistry, target)));
  return store;
};

/**
 * Columns before the bar of a table are its primary key, and one without a type has none chosen
 * yet. All lines go to the same store in turn, so a later one meets the columns and relationships
 * of those before it. That is how drawing `company.id > contact` twice gives `company_id` and then
 * `company_id_1`: the first column already has a parent, so it is no partner for the second line,
 * and its name is taken.
 */
const draw = (tables: readonly string[], lines: readonly string[]) => {
  const store = startWith(tables.map(readTable));
  for (const line of lines) {
    // An end with a dot is a field. Its id is the whole text, table included, so `company.id`
    // becomes the path `['company', 'company.id']`, while `contact` becomes `['contact']`. The
    // `ctrl>` in a line stands for the pressed key, so no table or column here may have “ctrl” in
    // its name.
    const [from = [], to = []] = line
      .split(/ (?:>|ctrl>) /)
      .map((end) => (end.includes('.') ? [end.split('.')[0] ?? '', end] : [end]));
    store.dispatch(connectFields({ fromPath: from, toPath: to, isAlternative: line.includes('ctrl') }));
  }
  return store.getState();
};

/**
 * Writes each relationship as “child (columns) > parent (columns)”, in the order in which they
 * were made. Columns appear by name, since new ones have random ids. A fault adds its reason as a
 * third part, so an expected text with two parts also claims that the target accepts the key.
 */
const describeKeys = (model: Model): readonly string[] =>
  (model.relationships ?? []).map((relationship) => {
    const describe = (end: typeof relationship.parentField): string => {
      const columns = getFieldPaths(end).map((path) => getItemByPath(model, path));
      return `${getFieldPaths(end)[0]?.[0]} (${columns.map((column) => column?.name).join(', ')})`;
    };
    const fault = findKeyFault({ target, model }, relationship);
    return [
      describe(relationship.childField),
      describe(relationship.parentField),
      ...(fault ? [fault.reason] : []),
    ].join(' > ');
  });

// Each row has a title, the tables, the lines and the expected keys. Take `account.no > invoice`:
// `no` belongs to a key of two columns, so both are needed. The invoice's `tenant` is shared, as
// it is not the last column of that key. With `tenant` taken, the invoice's own `no` would
// complete its primary key and allow one invoice per account, so it is passed over and
// `account_no` is added.
test.each<[string, readonly string[], readonly string[], readonly string[]]>([
  [
    'an “id” never becomes that of another table',
    ['company: id int', 'contact: id int | name'],
    ['company.id > contact', 'company.id > contact'],
    ['contact (company_id) > company (id)', 'contact (company_id_1) > company (id)'],
  ],
  [
    'a column that was made for the key is taken, and gets its type',
    ['company: id int', 'contact: id int | company_id'],
    ['company.id > contact'],
    ['contact (company_id) > company (id)'],
  ],
  [
    'one of another type is left alone',
    ['country: code char', 'city: id int | code date'],
    ['country.code > city'],
    ['city (country_code) > country (code)'],
  ],
  [
    'what its rows are called is no reference',
    ['specialty: name char', 'surgeon: id int | name char, specialty_name char', 'nurse: id int'],
    ['specialty.name > surgeon', 'specialty > nurse'],
    ['surgeon (specialty_name) > specialty (name)', 'nurse (specialty_name) > specialty (name)'],
  ],
  [
    'a column refers by any name that says so',
    [
      'departments: id int',
      'orders: order_no int',
      'emp: id int | order_no int, dept_id int',
      'types: id int | dept int',
    ],
    ['departments > emp', 'orders > emp', 'departments > types'],
    [
      'emp (dept_id) > departments (id)',
      'emp (order_no) > orders (order_no)',
      'types (departments_id) > departments (id)',
    ],
  ],
  [
    'a column that is called after something else refers to that',
    [
      'department: id int | manager_id int',
      'item: id int | line_item_id int',
      'line_item: id int',
      'ward: id int | steward_id int',
      'person: id int',
      'doctor: person_id int',
      'patient: id int | person_id int',
    ],
    ['department.id > department', 'item.id > item', 'ward.id > ward', 'doctor.person_id > patient'],
    [
      'department (parent_id) > department (id)',
      'item (parent_id) > item (id)',
      'ward (parent_id) > ward (id)',
      'patient (doctor_person_id) > doctor (person_id)',
    ],
  ],
  [
    'a name that means one thing everywhere refers to it, as do all names of a longer key together',
    [
      'product: sku char',
      'currency: currency char',
      'price: id int | sku char, currency char',
      'room: building char, room_no int',
      'lesson: id int | building char, room_no int',
    ],
    ['product.sku > price', 'currency.currency > price', 'room.room_no > lesson'],
    [
      'price (sku) > product (sku)',
      'price (currency) > currency (currency)',
      'lesson (building, room_no) > room (building, room_no)',
    ],
  ],
  [
    'the column that is pointed at has the type that every new one gets',
    ['company: id int', 'contact: id int | employer'],
    ['company.id > contact.employer'],
    ['contact (employer) > company (id)'],
  ],
  [
    'one column of a key brings all of them',
    ['account: tenant int, no int', 'invoice: tenant int, no int'],
    ['account.no > invoice'],
    ['invoice (tenant, account_no) > account (tenant, no)'],
  ],
  [
    'what keys have in common stays so, also where it is a foreign key itself',
    ['tenant: tenant_id int', 'customer: tenant_id int, customer_no int', 'order: tenant_id int, order_no int'],
    ['tenant > customer', 'tenant > order', 'customer > order', 'customer > order', 'order.order_no > order'],
    [
      'customer (tenant_id) > tenant (tenant_id)',
      'order (tenant_id) > tenant (tenant_id)',
      'order (tenant_id, customer_no) > customer (tenant_id, customer_no)',
      'order (tenant_id, customer_customer_no) > customer (tenant_id, customer_no)',
      'order (tenant_id, parent_order_no) > order (tenant_id, order_no)',
    ],
  ],
  [
    'a table with all columns of a key has them for that, and those that name the key’s table belong to it',
    [
      'trigger: scheduler int, trigger_name char',
      'timer: scheduler int, trigger_name char',
      'comment: post_id int, user_id int',
      'star: id int | comment_post_id int, comment_user_id int, user_id int',
      'employee: person_no int',
      'order: id int | employee_no int',
    ],
    ['trigger > timer', 'comment > star', 'employee > order'],
    [
      'timer (scheduler, trigger_name) > trigger (scheduler, trigger_name)',
      'star (comment_post_id, comment_user_id) > comment (post_id, user_id)',
      'order (employee_no) > employee (person_no)',
    ],
  ],
  [
    'a part of the own key may lead to the table that it comes from',
    ['bill: bill_no int', 'line: bill_no int, line_no int'],
    ['bill.bill_no > line'],
    ['line (bill_no) > bill (bill_no)'],
  ],
  [
    'with Ctrl, a table means its primary key',
    ['company: id int | name', 'contact: id int | company_id, firm int'],
    ['contact.company_id ctrl> company', 'contact.firm ctrl> company'],
    ['contact (company_id) > company (id)', 'contact (firm) > company (id)'],
  ],
  [
    'where no key is marked, it is the “id”',
    ['company: | name, id int', 'contact: id int | employer int'],
    ['contact.employer ctrl> company'],
    ['contact (employer) > company (id)'],
  ],
  [
    'a table may refer to itself',
    ['employee: tenant int, no int | manager_no int'],
    ['employee.no > employee.manager_no'],
    ['employee (tenant, manager_no) > employee (tenant, no)'],
  ],
  [
    'a key that is drawn to its own table gets a column for another row',
    ['employee: tenant int, no int', 'staff: tenant int, no int | boss int', 'task: id int | parent_id int, note int'],
    ['employee.no > employee', 'staff.boss ctrl> staff', 'task.id > task', 'task.note > task'],
    [
      'employee (tenant, parent_no) > employee (tenant, no)',
      'staff (tenant, boss) > staff (tenant, no)',
      'task (parent_id) > task (id)',
    ],
  ],
  [
    'two tables are joined by the key of the first',
    ['company: id int', 'contact: id int'],
    ['company > contact'],
    ['contact (company_id) > company (id)'],
  ],
])('%s', (_, tables, lines, keys) => {
  const { mainModel, dialogs } = draw(tables, lines);
  expect(describeKeys(mainModel)).toEqual(keys);
  // No line here may open a warning, not even one that makes nothing. `task.note > task` is
  // dropped silently, because `note` is no key and the line starts at the parent's end, so that
  // row expects three keys from four lines.
  expect(dialogs).toEqual([]);
});

// Without Ctrl the line starts at the parent, which would make `attendance.student_no` the parent
// of a column that is the whole key of `students`. The refusal comes before `connectFields` edits
// any field, so the tables must equal freshly read ones.
test('a line from a plain column to a key makes no key, and says from where to draw it', () => {
  const tables = ['attendance: | student_no int, day date', 'students: student_no int | name'];
  const { mainModel, dialogs } = draw(tables, ['attendance.student_no > students.student_no']);
  expect(mainModel.collections).toEqual(tables.map(readTable));
  const message = expect.stringMatching(/^"student_no" should be .*from the primary key to the foreign key/s);
  expect(dialogs).toMatchObject([{ request: { type: 'warning', message } }]);
});

// Unlike in the test above, the child's end is not the whole key of its table, so the plain column
// may become a primary key.
test.each([
  ['another plain column', ['firm: | id int', 'contact: id int | firm int'], 'firm.id > contact.firm'],
  ['a part of a longer key', ['ward: | id int', 'bed: ward_id int, no int'], 'ward.id > bed.ward_id'],
  ['a table', ['firm: | id int', 'contact: id int'], 'firm.id > contact'],
])('drawn to %s, a plain column becomes the key', (_, tables, line) => {
  const { mainModel, dialogs } = draw(tables, [line]);
  // An array has to match in length, too, so this also shows that `firm` got no second column.
  expect(mainModel.collections?.[0]?.properties).toMatchObject([{ primaryKey: true, required: true }]);
  expect([mainModel.relationships?.length, dialogs]).toEqual([1, []]);
});

// The part is the drawn end, so it is the partner of `firm.id` whatever its type. That type stays,
// since a part of a JSON column can't have a column's type. The relationship is made all the same,
// and the fault shows up in the script as a comment in place of the key.
test('a field inside of a JSON column keeps its type, and says that no database checks it', async () => {
  const part = getField({ target, id: 'part', type: 'jsonString', data: { name: 'payer' } });
  const json = getField({ target, id: 'note.data', type: 'json', data: { name: 'data', properties: [part] } });
  const note = readTable('note: id int');
  const { dispatch, getState } = startWith([
    readTable('firm: id int'),
    { ...note, properties: [...note.properties!, json] },
  ]);
  dispatch(
    connectFields({ fromPath: ['firm', 'firm.id'], toPath: ['note', 'note.data', 'part'], isAlternative: false }),
  );

  const { mainModel } = getState();
  // The relationship leaves links on the field. Without them, it must be just what it was before.
  expect(deleteRelationshipLinks(getItemByPath(mainModel, ['note', 'note.data', 'part']) as Field)).toEqual(part);
  const reason = 'payer is a part of note.data, and no column itself';
  expect(findKeyFault({ target, model: mainModel }, mainModel.relationships![0]!)?.reason).toBe(reason);
  expect(await writeDdl(mainModel)).toContain(
    `-- The script leaves out the foreign key note.fk_firm_id_to_note_data.payer: ${reason}`,
  );
});

// The name is `price` and not `offer_price`, because a column that isn't called “id” keeps its own
// name where that is free in the other table.
test('a new column has the type of the key, and nothing else of it', () => {
  const ofKey = {
    default: 'newid()',
    sample: '7',
    identity: { identitySeed: 1 },
    unique: true,
    description: 'The key',
  };
  const key = getField({
    target,
    id: 'price',
    type: 'decimal',
    data: { name: 'price', precision: 9, scale: 2, ...ofKey },
  });
  const { dispatch, getState } = startWith([
    { ...readTable('offer: '), properties: [{ ...key, primaryKey: true }] },
    readTable('sale: id int'),
  ]);
  dispatch(connectFields({ fromPath: ['offer', 'price'], toPath: ['sale'], isAlternative: false }));

  const { collections, relationships } = getState().mainModel;
  // The line ends at the table without an index, so the new column goes last, behind `id`.
  const added = collections?.[1]?.properties?.[1] as Field;
  const plain = getField({ target, id: added.id, type: 'decimal', data: { name: 'price', precision: 9, scale: 2 } });
  expect(deleteRelationshipLinks(added)).toEqual(plain);
  // As for a script with these tables: the column may be empty.
  expect(relationships).toMatchObject([{ parentCardinality: '0..1', childCardinality: '0..n' }]);
});

// The type is two references away: `no` leads to `number`, and that to `code`, which is numeric.
// This goes through the edit of a field's foreign key instead of a drawn line.
test('a field that is joined to a reference has the type of what this finally shows', () => {
  const definitions = [referTo('code', 'number'), field('code', 'numeric')];
  const mainModel = modelOf(
    [entity('customers', [referTo('number', 'no')]), entity('orders', [field('buyer', 'string')])],
    { definitions: { id: 'definitions', type: 'definitions', properties: definitions } },
  );
  const { dispatch, getState } = createWindowStore({ services: {} as WindowServices, preloadedState: { mainModel } });
  dispatch(changeForeignOfField({ path: ['orders', 'buyer'], value: ['customers', 'no'] }));

  const { collections, relationships } = getState().mainModel;
  expect(collections![1]!.properties).toMatchObject([{ id: 'buyer', type: 'numeric' }]);
  expect(findKeyFault({ target: mongoDbTarget, model: getState().mainModel }, relationships![0]!)).toBeUndefined();
});

// The seed makes each run repeatable. Ends are picked from the current model, so later lines also
// meet columns that earlier ones added.
test('whatever is drawn between any tables, a database takes it, unless the chosen column has another type', () => {
  const columns = ['id int', 'no int', 'tenant int', 'code char', 'a_id int', 'b_no int', 'c_id', 'd_code', 'note'];
  for (const seed of Array(100).keys()) {
    const pick = createPicker(seed);
    const createTable = (name: string): Entity => {
      const own = columns.toSorted(() => pick([-1, 1])).slice(0, pick([2, 3, 4, 5]));
      // With 0, no column is marked as the key. A count above the number of columns puts all of
      // them into it.
      const count = pick([0, 1, 1, 2, 3]);
      return readTable(`${name}: ${own.slice(0, count).join(', ')} | ${own.slice(count).join(', ')}`);
    };
    const { dispatch, getState } = startWith(['a', 'b', 'c', 'd'].map(createTable));
    const pickEnd = (): IdPath => {
      const { id, properties = [] } = pick(getState().mainModel.collections);
      return pick([[id], [id, pick(properties).id], [id, pick(properties).id]]);
    };
    for (let line = 0; line < 8; line += 1) {
      const { mainModel: before } = getState();
      const [parent, child] = [pickEnd(), pickEnd()] as [IdPath, IdPath];
      const isAlternative = pick([true, false]);
      // With Ctrl a line runs from child to parent, so the ends are swapped to keep `parent` and
      // `child` true to their names.
      const [fromPath, toPath] = isAlternative ? [child, parent] : [parent, child];
      dispatch(connectFields({ fromPath, toPath, isAlternative }));

      const { mainModel: model } = getState();
      // A new relationship is the last one, so its place is the former count. A refused line
      // leaves that place empty.
      const drawn = model.relationships?.[before.relationships?.length ?? 0];
      // Nothing is left of a line that is refused.
      if (!drawn) expect(model).toEqual(before);
      // Types may differ where the line chose the child's column itself. An end may lack its
      // fields where two tables were joined without a key.
      const known = ['twin', child.length > 1 && 'types', child.length + parent.length === 2 && 'end'];
      const fault = drawn && findKeyFault({ target, model }, drawn);
      // Comparing an object with `undefined` makes a failure print the seed, the line and both
      // ends.
      expect(fault && !known.includes(fault.kind) ? { seed, line, parent, child, fault } : undefined).toBeUndefined();
    }
  }
});

test('cardinalities follow the columns of a line, unless a person has chosen others', () => {
  const store = startWith(['company: id int', 'contact: id int | name'].map(readTable));
  store.dispatch(connectFields({ fromPath: ['company', 'company.id'], toPath: ['contact'], isAlternative: false }));
  const getLine = () => store.getState().mainModel.relationships![0]!;
  const getCardinalities = () => [getLine().parentCardinality, getLine().childCardinality];
  const [path = []] = getFieldPaths(getLine().childField);
  const set = (values: Partial<Field>) =>
    store.dispatch(
      editFields([path.slice(0, -1)], ({ model }) => changeField(model, path, (item) => ({ ...item, ...values }))),
    );
  const choose = (values: Partial<RelationshipRecord>) =>
    store.dispatch(
      modelReplaced({ model: { ...store.getState().mainModel, relationships: [{ ...getLine(), ...values }] } }),
    );
  expect(getCardinalities()).toEqual(['0..1', '0..n']);

  set({ required: true });
  expect(getCardinalities()).toEqual(['1', '0..n']);
  set({ unique: true });
  expect(getCardinalities()).toEqual(['1', '0..1']);

  choose({ parentCardinality: '0..1', childCardinality: '1' });
  set({ required: false, unique: false });
  set({ required: true });
  // The chosen child side “1” stays. The parent side had “0..1”, which is also what an optional
  // column gives, so it follows to “1” once the column is required again.
  expect(getCardinalities()).toEqual(['1', '1']);
});
