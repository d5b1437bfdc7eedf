/*
 * Drives the editor in a browser with keys, clicks, drags and the wheel, and checks the outcome
 * mostly in the document read back from the window. Each test opens a window of its own on the
 * example shop through one shared helper. Within a test the order of steps matters, since focus,
 * selection, open tabs and undo history carry over from one to the next. Mouse positions are
 * offsets from the place that findBox reports. Where an outcome comes late, a test waits for a
 * selector or polls the model before it goes on.
 */
import { expect, onTestFinished, test } from 'vitest';
import { mongoDbTarget } from '../config/builtInTargets.ts';
import { shopLayout, shopModel } from './exampleShop.ts';
import { openWindowOn } from './openWindowOn.ts';

/**
 * Extends what openWindowOn gives by shortcuts for the tree, the tabs and the diagram. The model
 * is read anew at each getModel, so a result kept in a variable doesn't follow later edits.
 */
const sitDown = async () => {
  const { page, person, close } = await openWindowOn({ model: shopModel, layout: shopLayout }, mongoDbTarget);
  // Registered right after opening, so that the window is closed also when an expectation throws
  // later. This works only while a test is running.
  onTestFinished(close);
  // waitForSelector rejects after its timeout when nothing appears, hence the assertion. A count
  // of 2 presses twice in a row, which the page takes for a double click.
  const clickOn = async (selector: string, count = 1) => (await page.waitForSelector(selector))!.click({ count });
  const getModel = async () => (await person.getDocument()).model;
  return {
    ...person,
    page,
    getModel,
    clickOn,
    clickRow: (name: string, count?: number) => clickOn(`.object-tree .tree-row[title="${name}"]`, count),
    clickTab: (name: string) => clickOn(`.top-tabs .tab[title="${name}"]`),
    // The box is looked up at each click because zooming, scrolling and layout move it. The
    // offsets are pixels of the screen and aren't scaled with the zoom.
    clickBox: async (name: string) => {
      const { x, y } = await person.findBox(name);
      await page.mouse.click(x + 60, y + 14);
    },
    // Keeps the order of the model, so that comparing with a list checks also where a new
    // collection was put.
    listEntities: async () => (await getModel()).collections?.map(({ collectionName }) => collectionName),
  };
};

test('Delete and its like mean what was clicked last, as far as it is seen', { timeout: 120_000 }, async () => {
  const window = await sitDown();
  const { page, press, click, clickOn, type, clickRow, clickTab, clickBox, listEntities, getModel } = window;
  const all = ['customers', 'orders'];
  // Counts the indexes of orders, the second collection, and gives undefined when it has no such
  // list.
  const countIndexes = async () => ((await getModel()).collections?.[1]?.indexes as unknown[] | undefined)?.length;

  await clickBox('orders');
  await click('Indexes');
  for (const name of ['first', 'second']) {
    await click('Add index');
    await page.waitForSelector('.properties input:focus');
    await press('Control+a');
    // The newline ends the input, so that the next round starts with a finished name.
    await type(`${name}\n`);
  }
  // Two indexes were added, and Delete must take just the one whose header was clicked: one
  // remains, both collections stay, and the focus goes on to the header of the other index.
  await clickOn('.properties .group-header [title=first]');
  await press('Delete');
  expect([await countIndexes(), await listEntities()]).toEqual([1, all]);
  await page.waitForSelector('.properties .group-header:focus [title=second]');

  // Three places to click and three keys give nine rounds. In each, the box was clicked before the
  // last click, so the keys must neither remove nor double its collection.
  for (const turnTo of [() => clickTab('Shop'), () => click('Sharding'), () => click('Edit')])
    for (const keys of ['Delete', 'Control+x', 'Control+d']) {
      // A second press of the same box would open it.
      await clickBox('customers');
      await clickBox('orders');
      await turnTo();
      await press(keys);
      expect(await listEntities()).toEqual(all);
      await press('Escape');
    }

  // What comes back is selected again, on the page where it was made.
  await clickBox('customers');
  await press('Control+d');
  await clickRow('orders', 2);
  await clickBox('buyer');
  // Pressed in the tab of orders, though the copy was made on the page of Shop. Undo takes
  // customers_1 away, redo brings it back as the third name, and the tab of Shop must come to the
  // front.
  for (const keys of ['Control+z', 'Control+y']) await press(keys);
  await page.waitForSelector('.top-tabs .tab[title="Shop"][aria-selected="true"]');
  expect(await listEntities()).toEqual([...all, 'customers_1']);
  await clickTab('orders');
  await press('Control+w');
  expect(await page.$$('.top-tabs .tab')).toHaveLength(1);
  // Pressed once more with a single tab left; the window must still serve the steps below.
  await press('Control+w');

  // The model is chosen first, so that F2 would rename it if the older selection counted instead
  // of the row found by the search. The check of modelName below shows that it doesn't.
  await clickRow('Shop');
  await click('find in model...');
  await type('customers_1');
  await press('F2');
  await page.waitForSelector('.tree-row input:focus');
  await type('sales\n');
  expect([await listEntities(), (await getModel()).modelName]).toEqual([[...all, 'sales'], 'Shop']);
});

test(
  'a button of the toolbar, or a tab to paste into, needs no other click on the diagram',
  { timeout: 120_000 },
  async () => {
    const window = await sitDown();
    const { page, press, click, type, clickRow, clickTab, clickBox, findBox, listEntities, getModel } = window;
    const all = ['customers', 'orders'];
    // Both ways of choosing orders, in the diagram and in the tree, have to leave the same
    // selection for the toolbar.
    for (const turnToOrders of [() => clickBox('orders'), () => clickRow('orders')]) {
      await turnToOrders();
      // Zoom In comes between choosing and duplicating, to show that pressing a button doesn't
      // lose the selection. The Delete that follows must then reach the copy, without a click on
      // it.
      for (const name of ['Zoom In', 'Duplicate']) await click(name);
      expect(await listEntities()).toEqual([...all, 'orders_1']);
      await press('Delete');
      expect(await listEntities()).toEqual(all);
      await click('Add Collection');
      await page.waitForSelector('.properties input:focus');
      // Once the name is finished, the focus must have left the input, or else Delete would edit
      // text instead of removing the new collection.
      await type('sales\n');
      await press('Delete');
      expect(await listEntities()).toEqual(all);
    }

    await clickRow('overview', 2);
    await clickTab('Shop');
    await clickBox('orders');
    await press('Control+c');
    await clickTab('overview');
    // The view doesn't contain orders yet, so its absence shows that the page of Shop has gone.
    // Without this wait, the paste could still reach that page.
    await page.waitForSelector('.diagram-page [aria-label^="orders,"]', { hidden: true });
    await findBox('customers');
    await press('Control+v');
    // The paste asks first, and Enter answers with the button that has the focus. Pressed before
    // the dialog is there, the key would go elsewhere.
    await page.waitForSelector('dialog button:focus');
    await press('Enter');
    await expect.poll(async () => (await getModel()).diagramViews?.[0]?.entities).toEqual(all);
    // After the dialog has closed, the focus must be back in the diagram for further keys.
    await page.waitForSelector('.diagram-page :focus');
  },
);

test('a paste brings what was copied last, wherever that was', { timeout: 120_000 }, async () => {
  const { page, press, click, type, clickRow, clickBox, listEntities, getModel } = await sitDown();
  await clickBox('orders');
  await press('Control+c');
  // Copying a collection puts its name on the clipboard as plain text, for use outside the
  // diagram.
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe('orders');
  await press('Control+v');
  await expect.poll(listEntities).toEqual(['customers', 'orders', 'orders_1']);

  await click('find in model...');
  await type('customers');
  // Copies the text in the search field, which replaces the collection copied before. If the paste
  // below still brought that one, the list would contain a second copy of orders.
  for (const keys of ['Control+a', 'Control+c', 'Escape']) await press(keys);
  await clickBox('customers');
  await press('Control+v');
  // What follows waits for the paste.
  await press('Control+d');
  await expect.poll(listEntities).toEqual(['customers', 'orders', 'orders_1', 'customers_1']);

  // With a column chosen, Control+a takes the columns beside it and not the collections. The cut
  // therefore empties orders, while the number of collections stays 4.
  await clickRow('orderId');
  for (const keys of ['Control+a', 'Control+x']) await press(keys);
  expect((await getModel()).collections?.[1]?.properties).toEqual([]);
  expect(await listEntities()).toHaveLength(4);
});

test('what the application has selected by itself is chosen by a click, and renamed by the next one', async () => {
  const { page, press, clickRow, findBox, getModel } = await sitDown();
  // Lists the fields nested in the second field of customers, which are street and city until one
  // of them is moved.
  const listFields = async () =>
    (await getModel()).collections?.[0]?.properties?.[1]?.properties?.map(({ name }) => name);
  // One point serves for both fields: once street has been cut, city moves up to where it was.
  const clickRowOfBox = async () => {
    const { x, y } = await findBox('customers');
    await page.mouse.click(x + 60, y + 54);
  };
  // Returns a function instead of clicking at once, so that it fits into the table below beside
  // clickRowOfBox.
  const clickNode = (name: string) => async () => {
    const { x, y } = await findBox(name);
    await page.mouse.click(x + 60, y + 15);
  };
  // The first round takes place on the page of Shop. Its last step opens the tab of customers,
  // where the second round finds street and city as boxes of their own.
  for (const [clickStreet, clickCity] of [
    [clickRowOfBox, clickRowOfBox],
    [clickNode('street'), clickNode('city')],
  ] as const) {
    await clickStreet();
    await press('Control+x');
    await clickCity();
    await press('Control+v');
    await expect.poll(listFields).toEqual(['city', 'street']);
    // The two letters just give two rounds: the first undo takes back the paste, the second one
    // the cut. Then street is there again, selected by the undo and not by a click.
    for (const _ of 'xv') await press('Control+z');
    // If this click counted as the second one on a selected name, an input would open in the
    // diagram.
    await clickStreet();
    expect(await page.$('.diagram-page input')).toBeNull();
    await clickRow('customers', 2);
  }
  // The tab has opened with its table selected. What is pasted goes into that, and isn't its name.
  await clickNode('city')();
  await press('Control+c');
  await clickRow('orders', 2);
  await clickNode('orders')();
  await press('Control+v');
  await expect
    .poll(async () => (await getModel()).collections?.[1]?.properties?.map(({ name }) => name))
    .toContain('city');
  // The paste has selected city by itself, so the first click chooses it and the second one opens
  // its name.
  for (const _ of 'ab') await clickNode('city')();
  await page.waitForSelector('.diagram-page input');
});

test('what follows a press of a button, or a menu, is not for them', { timeout: 120_000 }, async () => {
  const window = await sitDown();
  const { page, press, click, type, clickRow, clickBox, findBox, drag, getModel } = window;
  await clickRow('Shop');
  await click('Author');
  await type('Ada');
  // Leaves the field, so that the author is in the model and can be undone.
  await press('Tab');
  // Alt by itself turns to the menu. The shortcut pressed next must still undo, which makes the
  // author undefined again, and after another Alt the redo must bring Ada back.
  await press('Alt');
  await press('Control+z');
  expect((await getModel()).author).toBeUndefined();
  await press('Alt');
  await press('Control+y');
  expect((await getModel()).author).toBe('Ada');

  await click('Add Annotation');
  await page.waitForSelector('.properties input:focus');
  // The newline ends the name at Why, and the rest is typed after the input has closed. It must
  // change neither the name nor the text of the note.
  await type('Why\nand when');
  await page.waitForSelector('.diagram-page :focus');
  await click('Text');
  // Here a newline belongs to the value, so it takes Tab to leave the field.
  await type('One\nTwo');
  await press('Tab');
  // The example has a note already, which slice skips.
  expect((await getModel()).decorativeSymbols?.slice(1)).toMatchObject([{ name: 'Why', value: 'One\nTwo' }]);

  await clickBox('orders');
  // Leaves a button as the last thing pressed, which would take the space bar for another press if
  // it kept the focus.
  await click('Zoom In');
  const { layout } = await window.getDocument();
  const { x, y } = await findBox('orders');
  await page.mouse.move(x + 60, y + 14);
  // With the space bar held, a drag moves the view and not the box. The pointer goes from x + 60
  // to x + 160, so the box appears 100 pixels further right while its place in the layout stays
  // the same.
  await page.keyboard.down(' ');
  await drag({ x: x + 60, y: y + 14 }, { x: x + 160, y: y + 14 });
  await page.keyboard.up(' ');
  expect((await findBox('orders')).x).toBeCloseTo(x + 100, 0);
  expect((await window.getDocument()).layout.erd).toEqual(layout.erd);
});

test(
  'a header selects and opens a box, and its buttons are pressed where they are seen',
  { timeout: 120_000 },
  async () => {
    const { page, press, click, clickBox, findBox, getModel } = await sitDown();
    const countFields = async () => (await getModel()).collections?.[1]?.properties?.length;
    // Measures from the right edge, where the buttons of the header are, so that the width of the
    // box doesn't matter.
    const pressHeader = async (fromRight: number, count = 1) => {
      const { x, y, width } = await findBox('orders');
      await page.mouse.click(x + width - fromRight, y + 8, { count });
    };
    await clickBox('orders');
    // A single click at this place adds a column, as the step with 52 below shows. A double click
    // must open the collection instead and leave its two columns alone.
    await pressHeader(52, 2);
    await page.waitForSelector('.top-tabs .tab[title=orders]');
    expect(await countFields()).toBe(2);
    await press('Control+w');

    // What is typed then is for the one that was opened.
    await clickBox('customers');
    // One click near the right edge opens orders although customers is selected, and the tree must
    // follow to the opened collection.
    await pressHeader(8);
    await page.waitForSelector('.top-tabs .tab[title=orders]');
    await page.waitForSelector('.object-tree [aria-selected=true][title=orders]');
    await press('Control+w');

    await clickBox('customers');
    await clickBox('orders');
    await pressHeader(52);
    await expect.poll(countFields).toBe(3);

    // In a diagram this small the buttons are no longer shown, so presses at four places along the
    // header must not add a fourth column.
    for (let step = 0; step < 3; step += 1) await click('Zoom Out');
    for (const fromRight of [60, 45, 25, 8]) await pressHeader(fromRight);
    await clickBox('customers');
    expect(await countFields()).toBe(3);
  },
);

test('a hand that slips has clicked what it pressed, and moves nothing', { timeout: 120_000 }, async () => {
  const { page, press, type, drag, findBox, clickBox, clickOn, getDocument, getModel, listEntities } = await sitDown();
  const { layout, model } = await getDocument();
  // Drags straight down by a few pixels, as a hand does that moves between pressing and letting
  // go.
  const slip = async (x: number, y: number, distance: number) => {
    await drag({ x, y }, { x, y: y + distance });
    // Twice within a moment would be a double click.
    await new Promise((resolve) => setTimeout(resolve, 600));
  };
  const findRow = async (name: string) =>
    (await (await page.waitForSelector(`.object-tree .tree-row[title="${name}"]`))!.boundingBox())!;
  for (const name of ['city', 'customers', 'sales', 'buyer']) {
    const { x, y, height } = await findRow(name);
    for (const distance of [3, 7]) {
      // Starts 2 pixels above the lower edge of the row, so that moving by 3 or 7 ends 1 or 5
      // pixels inside what lies below. The row that was pressed must still be the one selected and
      // focused.
      await slip(x + 160, y + height - 2, distance);
      await page.waitForSelector(`.object-tree [aria-selected=true][title="${name}"]:focus`);
    }
  }
  const orders = await findBox('orders');
  // Presses the box at three heights, from the header down to the columns. Neither the order of
  // columns nor the place of a box may change.
  for (const height of [12, 40, 58]) await slip(orders.x + 60, orders.y + height, 7);
  expect(await getDocument()).toMatchObject({ model, layout: { erd: layout.erd } });

  // The dot for a new relationship lies on the end of a line.
  await clickBox('customers');
  // The height 64 holds for a box shown 240 wide and shrinks with it: at a width of 120 it is 32.
  const buyer = orders.y + (64 * orders.width) / 240;
  // The pointer passes over the column first, and then goes 9 pixels left of the box, where the
  // dot is.
  await page.mouse.move(orders.x + 60, buyer, { steps: 3 });
  await page.mouse.move(orders.x - 9, buyer, { steps: 3 });
  await slip(orders.x - 9, buyer, 2);
  // The slip on the dot has selected the line that ends there instead of drawing a new one, so
  // Delete removes the relationship and leaves both collections.
  await press('Delete');
  expect([await listEntities(), (await getModel()).relationships]).toEqual([['customers', 'orders'], []]);

  // A double click on the button must add a single collection, whose name is then typed.
  await clickOn('[role=toolbar] [aria-label="Add Collection"]', 2);
  await page.waitForSelector('.properties input:focus');
  await type('invoices\n');
  await expect.poll(listEntities).toEqual(['customers', 'orders', 'invoices']);

  // A row further is meant.
  const { x, y } = await findRow('orderId');
  // A distance of 30 pixels leaves the row for good and counts as a drag, so orderId, the first
  // column until now, goes behind buyer.
  await slip(x + 160, y + 12, 30);
  expect((await getModel()).collections?.[1]?.properties?.map(({ name }) => name)).toEqual(['buyer', 'orderId']);
});

test('what is let go where nobody sees it stays where it was', { timeout: 120_000 }, async () => {
  const { page, press, drag, findBox, getDocument, getModel, listEntities } = await sitDown();
  const before = await getDocument();
  // Turns the wheel so that the left edge of customers comes to the given x: from 500 to 100 takes
  // a deltaX of 400. The pointer has to be over the diagram, since the wheel acts on what is under
  // it.
  const scrollTo = async (left: number) => {
    const { x, y } = await findBox('customers');
    await page.mouse.move(x + 60, y + 120);
    await page.mouse.wheel({ deltaX: x - left });
    return { customers: await findBox('customers'), orders: await findBox('orders') };
  };
  const { customers, orders } = await scrollTo(100);
  const buyer = { x: orders.x + 60, y: orders.y + (64 * orders.width) / 240 };
  // With customers scrolled to 100, this point at 120 belongs to the box but is covered by what
  // lies beside the diagram.
  const behindBrowser = { x: customers.x + 20, y: buyer.y };
  // First a column is dropped there, then the whole box by its header. The view is scrolled back
  // in between, because a drag towards the edge can move it.
  await drag(buyer, behindBrowser);
  await scrollTo(100);
  await drag({ x: buyer.x, y: orders.y + 10 }, behindBrowser);
  const { model, layout } = before;
  expect(await getDocument()).toMatchObject({ model, layout: { erd: layout.erd } });

  // A drag that has come back means what lies there.
  await scrollTo(100);
  // Done step by step, because the button must stay down while the pointer leaves the diagram and
  // returns.
  await page.mouse.move(buyer.x, buyer.y, { steps: 3 });
  await page.mouse.down();
  await page.mouse.move(behindBrowser.x, buyer.y, { steps: 3 });
  await page.mouse.move(buyer.x + 200, buyer.y, { steps: 3 });
  // The view has followed the pointer, and comes to rest. The list of boxes, which is late, says so three times.
  let moved = await findBox('orders');
  // Readings of 500, 480, 480 and 480 set the counter to 0, 1 and 2, which ends the loop. A
  // changed reading starts the count again.
  for (let same = 0; same < 2;) {
    const { x } = moved;
    moved = await findBox('orders');
    same = moved.x === x ? same + 1 : 0;
  }
  // Lets go at the height of the upper column, computed from the place where the box has come to
  // rest, so buyer moves before orderId.
  await page.mouse.move(moved.x + 60, moved.y + (34 * moved.width) / 240, { steps: 3 });
  await page.mouse.up();
  expect((await getModel()).collections?.[1]?.properties?.map(({ name }) => name)).toEqual(['buyer', 'orderId']);

  // A frame selects what is in it, wherever it ends.
  const end = (await scrollTo(400)).customers;
  await page.keyboard.down('Shift');
  // Runs from 650 leftwards to 100, across customers and out of the visible diagram. Delete then
  // removes customers alone.
  await drag({ x: end.x + 250, y: end.y + 90 }, { x: 100, y: end.y - 10 });
  await page.keyboard.up('Shift');
  await press('Delete');
  expect(await listEntities()).toEqual(['orders']);
});

test('the second click of a double click never means the next object', { timeout: 120_000 }, async () => {
  const { page, clickRow, clickOn, click, see, type, press, findBox, getModel, listEntities } = await sitDown();
  const { x, y } = await findBox('customers');
  await page.mouse.click(x + 60, y + 14, { button: 'right' });
  // The first click closes the menu, so the second one falls on whatever was behind it. The input
  // for the name must stay open all the same.
  await clickOn('[role=menuitem] ::-p-text(Rename)', 2);
  await page.waitForSelector('input:focus');
  await type('people\n');
  expect(await listEntities()).toEqual(['people', 'orders']);
  await press('Control+z');

  await clickRow('customers');
  // Duplicate counts a double click once, so two of them add customers_1 and customers_2. Undo
  // counts both clicks, so one double click removes both copies.
  for (const [button, entities] of [
    ['Duplicate', ['customers', 'orders', 'customers_1']],
    ['Duplicate', ['customers', 'orders', 'customers_1', 'customers_2']],
    ['Undo', ['customers', 'orders']],
  ] as const) {
    await clickOn(`[role=toolbar] [aria-label="${button}"]`, 2);
    expect(await listEntities()).toEqual(entities);
  }
  await clickRow('street');
  // The first click removes street and may leave its neighbour selected. The second one must not
  // remove city as well.
  await clickOn('[role=toolbar] [aria-label="Delete"]', 2);
  expect((await getModel()).collections?.[0]?.properties?.[1]).toMatchObject({ properties: [{ name: 'city' }] });
  await clickRow('orders');
  await click('Indexes');
  await clickOn('.properties [aria-label="Add index"]', 2);
  const getIndexes = async () => (await getModel()).collections?.[1]?.indexes;
  expect(await getIndexes()).toHaveLength(1);

  for (const name of ['orderId', 'buyer']) {
    await click('Add key');
    await see('Find by name');
    await type(name);
    await press('Enter');
  }
  // The first key can't go further up, so the first enabled button is that of buyer. If both
  // clicks counted, the keys would change places twice and end as they began.
  await clickOn('.properties [aria-label="Move up"]:enabled', 2);
  expect(await getIndexes()).toMatchObject([{ key: [{ keyId: 'buyer' }, { keyId: 'orderId' }] }]);

  // A field of the next dialog lies where the button was.
  await click('Reverse-Engineer DB');
  // The delay holds each press for 50 ms, which gives the dialog time to change before the second
  // press.
  await (await page.waitForSelector('dialog .button ::-p-text(Add connection)'))!.click({ count: 2, delay: 50 });
  await type('Local');
  expect(await page.$eval('dialog input:focus', (input) => [input.placeholder, input.value])).toEqual([
    'Name',
    'Local',
  ]);
});

test('what a search hides is not meant by a menu or a button', { timeout: 120_000 }, async () => {
  const { page, press, click, type, clickRow, clickBox, clickOn, listEntities } = await sitDown();
  // Selects both collections in the diagram, then filters the tree so that the row of orders
  // disappears while orders stays selected. The second Control+a replaces the text of an earlier
  // search.
  const search = async () => {
    await clickBox('orders');
    await press('Control+a');
    await click('find in model...');
    await press('Control+a');
    await type('customers');
    await page.waitForSelector('.object-tree .tree-row[title=orders]', { hidden: true });
  };
  await search();
  // The menu is opened on the visible row, so its Delete must spare the hidden orders.
  await page.click('.object-tree .tree-row[title=customers]', { button: 'right' });
  await click('Delete');
  expect(await listEntities()).toEqual(['orders']);
  await press('Control+z');

  // The diagram shows all that is selected, the tree doesn't.
  await search();
  await press('Tab');
  // Sets the focus without a click, since a click would choose this row alone and end the
  // selection of both.
  await page.focus('.object-tree [tabindex="0"]');
  await clickOn('[role=toolbar] [aria-label="Delete"]');
  await page.waitForSelector('::-p-text(Some of what is selected is hidden)');
  expect(await listEntities()).toEqual(['customers', 'orders']);
  // Now the selection consists of a visible row, and the same button deletes without objecting.
  await clickRow('customers');
  await clickOn('[role=toolbar] [aria-label="Delete"]');
  expect(await listEntities()).toEqual(['orders']);
});

test('what a frame was drawn around is moved by keys', { timeout: 120_000 }, async () => {
  const { page, press, drag, findBox, getDocument } = await sitDown();
  const [from, to] = [await findBox('customers'), await findBox('orders')];
  await page.keyboard.down('Shift');
  // The frame starts 2 pixels below the top of customers and reaches just 20 pixels into orders,
  // so touching a box is enough to select it.
  await drag({ x: from.x - 10, y: from.y + 2 }, { x: to.x + 20, y: to.y + to.height + 10 });
  await page.keyboard.up('Shift');
  await press('Alt+ArrowRight');
  const { layout } = await getDocument();
  // Both boxes in the frame have moved by 10, and the third, which lies outside, by 0.
  expect(layout.erd.map(({ x }, place) => x - shopLayout.erd[place]!.x)).toEqual([10, 10, 0]);
});

test(
  'a name is what can be seen of it, and only a note may do without one, wherever it is typed',
  { timeout: 120_000 },
  async () => {
    const { page, press, click, type, clickRow, findBox, getModel, listEntities } = await sitDown();
    const getNote = async () => (await getModel()).decorativeSymbols?.[0]?.name;
    // Clears the input by keys before typing, so that an empty text really leaves it empty instead
    // of keeping the old name.
    const typeInTree = async (row: string, text: string) => {
      await clickRow(row);
      await press('F2');
      await page.waitForSelector('.tree-row input:focus');
      for (const keys of ['Control+a', 'Delete']) await press(keys);
      await type(`${text}\n`);
    };
    const typeInPane = async (label: string, text: string) => {
      await click(label);
      for (const keys of ['Control+a', 'Delete']) await press(keys);
      await type(`${text}\n`);
    };
    const typeOnDiagram = async (box: string, text: string) => {
      const { x, y } = await findBox(box);
      // Twice within a moment would be a double click, which opens the box.
      await new Promise((resolve) => setTimeout(resolve, 700));
      await page.mouse.click(x + 40, y + 8);
      await press('F2');
      await page.waitForSelector('input:focus');
      for (const keys of ['Control+a', 'Delete']) await press(keys);
      await type(`${text}\n`);
    };
    await typeInTree('orders', ' purchases ');
    // A collection can't go without a name, so the empty input is dropped and purchases stays. The
    // spaces around it were removed by the step before.
    await typeInTree('purchases', '');
    expect(await listEntities()).toEqual(['customers', 'purchases']);
    await typeInPane('Collection name', 'orders ');
    await typeOnDiagram('customers', 'people ');
    // A name of spaces alone counts as empty, so people stays.
    await typeOnDiagram('people', ' ');
    expect(await listEntities()).toEqual(['people', 'orders']);

    await typeOnDiagram('note', '');
    expect(await getNote()).toBe('');
    // The note needs its name back, because the next step looks for it by that name.
    await press('Control+z');
    await typeInTree('note', '');
    expect(await getNote()).toBe('');
    await press('Control+z');
    await typeInPane('Name', '');
    expect(await getNote()).toBe('');
  },
);

test(
  'a relationship is drawn from the primary key, and with Ctrl from the foreign key',
  { timeout: 120_000 },
  async () => {
    const { page, press, type, findBox, getModel, listEntities } = await sitDown();
    const from = await findBox('orders');
    const to = await findBox('customers');
    const scale = from.width / 240;
    const start = from.y + 64 * scale;
    await page.mouse.move(from.x + 60, start, { steps: 3 });
    await page.mouse.move(from.x - 9, start, { steps: 3 });
    await page.mouse.down();
    await page.mouse.move(to.x + 60, to.y + 42 * scale, { steps: 8 });
    // The names of its ends change places with the key alone.
    const takePicture = () => page.screenshot({ encoding: 'base64' });
    // The old picture is read before the assignment replaces it, so each poll compares two
    // pictures in a row. The first comparison is with the empty text and fails; the loop ends once
    // the diagram stands still.
    let picture = '';
    await expect.poll(async () => picture === (picture = await takePicture())).toBe(true);
    await page.keyboard.down('Control');
    await expect.poll(async () => (await takePicture()) === picture).toBe(false);
    // The button is let go before the key, since Control must still be down when the relationship
    // is made.
    await page.mouse.up();
    await page.keyboard.up('Control');

    await expect.poll(async () => (await getModel()).relationships?.length).toBe(2);
    // The line was drawn from buyer to customerId. With Control, its start is the foreign key, so
    // customers becomes the parent.
    expect((await getModel()).relationships?.[1]).toMatchObject({
      parentField: [['customers', 'customerId']],
      childField: [['orders', 'buyer']],
    });

    // The focus is still on a box, but the new line is what is selected.
    await press('F2');
    await page.waitForSelector('.properties input:focus');
    await press('Control+a');
    await type('bought by\n');
    expect((await getModel()).relationships?.[1]?.name).toBe('bought by');
    expect(await listEntities()).toEqual(['customers', 'orders']);
  },
);

test('in a diagram, the focus is on what the keys mean', { timeout: 120_000 }, async () => {
  const { page, press, type, clickBox } = await sitDown();
  // The comma ends the name in the label, so that orders doesn't match orders_1 as well.
  const isOn = (name: string) => page.waitForSelector(`.diagram-page [role="treeitem"][aria-label^="${name},"]:focus`);
  await clickBox('orders');
  await press('l');
  await isOn('places');
  // Escape leads back to the box from which the key l had moved the focus.
  await press('Escape');
  await isOn('orders');
  await press(' ');
  await press('Insert');
  await page.waitForSelector('input:focus');
  await type('note\n');
  await isOn('note');
  await press('Escape');
  await isOn('orders');
  await press('r');
  await page.waitForFunction(() =>
    [...document.querySelectorAll('.diagram-page [role=status]')].some((said) => said.textContent?.includes('orders')),
  );
});

test('only for a diagram, the keys and the wheel that enlarge a page mean something else', async () => {
  const { page, press, clickBox, clickOn } = await sitDown();
  // Runs in the page, which can't see variables of the test, so the record is kept on globalThis.
  // It notes true where the page has left an event to the browser.
  await page.evaluate(() => {
    const kept: boolean[] = Object.assign(globalThis, { kept: [] }).kept;
    for (const type of ['keydown', 'wheel'])
      addEventListener(
        type,
        (event) => (event as KeyboardEvent).key === 'Control' || kept.push(!event.defaultPrevented),
      );
  });
  const zoomIn = async () => {
    await press('Control+=');
    await page.keyboard.down('Control');
    await page.mouse.wheel({ deltaY: -10 });
    await page.keyboard.up('Control');
  };
  await clickBox('orders');
  await zoomIn();
  await clickOn('.properties input');
  await zoomIn();
  // Two calls make four entries. The last events may arrive after the commands that sent them, so
  // the count is awaited before the entries are compared.
  await page.waitForFunction(() => (globalThis as unknown as { kept: boolean[] }).kept.length === 4);
  expect(await page.evaluate(() => (globalThis as unknown as { kept: boolean[] }).kept)).toEqual([
    false,
    false,
    true,
    true,
  ]);
});

test('a drag with Ctrl copies all columns that are selected together', async () => {
  const { page, findBox, getModel } = await sitDown();
  const [from, to] = [await findBox('customers'), await findBox('orders')];
  const first = { x: from.x + 60, y: from.y + 30 };
  await page.mouse.click(first.x, first.y);
  // Held through both steps: it first adds the second column to the selection, and then makes the
  // drag a copy.
  await page.keyboard.down('Control');
  await page.mouse.click(first.x, first.y + 16);
  await page.mouse.move(first.x, first.y);
  await page.mouse.down();
  await page.mouse.move(to.x + 60, to.y + 14, { steps: 8 });
  await page.mouse.up();
  await page.keyboard.up('Control');
  // Both columns arrive before orderId, in the order they had in customers.
  await expect
    .poll(async () => (await getModel()).collections?.[1]?.properties?.map(({ name }) => name))
    .toEqual(['customerId', 'address', 'orderId', 'buyer']);
});

test('F2 means the new column that the properties show, also where its table is folded in the tree', async () => {
  const { page, press, type, clickRow, getModel } = await sitDown();
  await clickRow('orders');
  // ArrowLeft folds the table, so the column added by Insert has no visible row, and the focus of
  // the tree stays on orders. F2 must still rename extra, which the properties show.
  for (const key of ['ArrowLeft', 'Insert']) await press(key);
  await page.waitForSelector('.properties input:focus');
  await type('extra\n');
  await page.waitForSelector('.tree-row[title="orders"]:focus');
  await press('F2');
  await page.waitForSelector('.properties input:focus');
  await press('Control+a');
  await type('note\n');
  await expect
    .poll(async () => (await getModel()).collections?.[1]?.properties?.map(({ name }) => name))
    .toEqual(['orderId', 'buyer', 'note']);
});

test('Ctrl with a page key goes to the next tab, and to no other row of the tree', async () => {
  const { page, press, clickRow } = await sitDown();
  await clickRow('orders', 2);
  await page.waitForSelector('.top-tabs .tab[title="orders"][aria-selected="true"]');
  // With two tabs open, the one after orders is Shop. The tree has the focus and must not take
  // PageDown for a move to another row.
  await press('Control+PageDown');
  await page.waitForSelector('.top-tabs .tab[title="Shop"][aria-selected="true"]');
  await page.waitForSelector('.object-tree .tree-row[title="orders"]:focus');
});
