/*
 * Tests the properties pane by itself, rendered in jsdom on a store with the example shop and
 * without the rest of the window. Before each test a new store and a new root are made and the
 * collection "orders" is selected; the tests share both through module variables. Tests act
 * through store actions and DOM events, then look at the inputs, the focus and the model in the
 * store. The helpers wrap each action in act, so that React has finished its updates before
 * anything is read.
 */
import { getProperty } from '../../model/objects.ts';
// @vitest-environment jsdom
import { act } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { Provider } from 'react-redux';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import { buildTarget } from '../../config/plugins/buildTarget.ts';
import { mergePluginTrees } from '../../config/plugins/mergePluginTrees.ts';
import { setConfigsByTarget } from '../../config/registry/targetRegistry.ts';
import { examplePluginTree } from '../../testing/examplePlugin.ts';
import { referTo } from '../../testing/documentModels.ts';
import type { Definition } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { updateAllDefinitionRefs } from '../../modelling/references/updateAllDefinitionRefs.ts';
import { createShopStore } from '../../testing/exampleShop.ts';
import type { SelectedItem } from '../../model/selectedItem.ts';
import { endTyping } from '../host/typing.tsx';
import { selectionChanged } from '../store/selection.ts';
import { readOnlyModeChanged } from '../frame/readOnlyMode.ts';
import { getItemByPath } from '../../modelling/navigation.ts';
import { modelReplaced } from '../store/mainModel.ts';
import { targetsChanged } from '../store/targets.ts';
import type { WindowStore } from '../store/store.ts';
import { PropertiesPane } from './PropertiesPane.tsx';
import { propertiesTabShown } from './propertiesPane.ts';

/**
 * Replaced before each test, so model changes and undo steps don't carry over.
 */
let store: WindowStore;
let root: Root;

beforeEach(() => {
  // React warns about act in an environment that doesn't declare its support with this global.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      disconnect() {}
    },
  );
  // jsdom doesn't implement this method either, and a call to it would throw.
  Element.prototype.scrollIntoView = () => undefined;
  store = createShopStore();
  // The container has to be in the document, because elements outside it can't take the focus that
  // several tests check.
  root = createRoot(document.body.appendChild(document.createElement('div')));
  select('collection', 'orders');
  act(() =>
    root.render(
      <Provider store={store as never}>
        <PropertiesPane />
      </Provider>,
    ),
  );
});
afterEach(() => {
  // Unmounting comes before the nodes are removed, so that React cleans up its effects while its
  // elements are still in place.
  act(() => root.unmount());
  document.body.replaceChildren();
});

/**
 * Selects one item by its path of ids and clears any selection of several.
 */
const select = (category: SelectedItem['category'], ...path: readonly string[]) =>
  act(() => store.dispatch(selectionChanged({ selectedObject: { category, path }, selectedObjects: [] })));

/**
 * Finds an input through the title of its label, which must match exactly. Despite the type, the
 * result is undefined when no such label is shown, and one test relies on that. The result may
 * also be a select, which callers cast where it matters.
 */
const inputOf = (name: string): HTMLInputElement => {
  const label = [...document.querySelectorAll<HTMLLabelElement>('.property > label')].find(
    ({ title }) => title === name,
  );
  return label?.control as HTMLInputElement;
};

/**
 * Replaces the whole text, rather than adding to it, and doesn't press Enter.
 */
const type = (input: HTMLInputElement, text: string) =>
  act(() => {
    // React remembers the last value that was set on the element and ignores an input event if it
    // seems unchanged. The setter of the prototype goes past that record, so the event counts as
    // typing.
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(input, text);
    input.dispatchEvent(new Event('input', { bubbles: true }));
  });

/**
 * Sends the keydown alone: a letter pressed this way doesn't change the input's text by itself.
 * The event is cancelable, so handlers can prevent its default.
 */
const press = (input: HTMLInputElement, key: string, others: KeyboardEventInit = {}) =>
  act(
    () => void input.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...others })),
  );

/**
 * The shop lists customers first and orders second, hence the index 1.
 */
const nameOfOrders = () => store.getState().mainModel.collections?.[1]?.collectionName;
const stepCount = () => store.getState().history.undoable.length;

test('a name is one step, taken with Enter, and Escape gives the old one back', () => {
  const input = inputOf('Collection name');
  // Two changes without Enter leave the model at "orders" with no undo step, so the text is still
  // only a draft.
  type(input, 'sale');
  type(input, 'sales');
  expect([nameOfOrders(), stepCount()]).toEqual(['orders', 0]);
  press(input, 'Enter');
  expect([nameOfOrders(), stepCount()]).toEqual(['sales', 1]);

  // Escape goes back to the last name that was taken, "sales", not to the one the test began with,
  // and adds no step.
  type(input, 'something else');
  press(input, 'Escape');
  expect([input.value, nameOfOrders(), stepCount()]).toEqual(['sales', 'sales', 1]);
});

test('who changes a definition at one of its uses sees which it is, and how many others change, too', () => {
  const { mainModel } = store.getState();
  const address: Definition = {
    id: 'address',
    name: 'address',
    type: 'document',
    properties: [{ id: 'city', name: 'city', type: 'string' }],
  };
  // Two fields that refer to the same definition, to be put into each collection.
  const uses = ['home', 'office'].map((name) =>
    referTo('address', name, { name, refIdPath: ['shop', 'definitions', 'address'] }),
  );
  // Two collections with two uses each make the 4 uses that the header has to count.
  const collections = mainModel.collections?.map((each) => ({ ...each, properties: uses }));
  const definitions = { id: 'definitions', properties: [address] };
  const model = updateAllDefinitionRefs({ ...mainModel, collections, definitions } as Model);
  act(() => store.dispatch(modelReplaced({ model })));
  const getKind = (path: readonly string[]) => {
    act(() =>
      store.dispatch(selectionChanged({ selectedObject: { category: 'reference', path }, selectedObjects: [] })),
    );
    return document.querySelector('header .kind')?.textContent;
  };
  // The path through "home" ends at "city", which belongs to the definition, so the uses are told.
  // "home" itself belongs to the collection and is a plain field.
  expect(getKind(['orders', 'home', 'address', 'city'])).toBe('Field of address, 4 uses');
  expect(getKind(['orders', 'home'])).toBe('Field');
});

test('a key whose field was deleted shows no id', () => {
  const { mainModel } = store.getState();
  // Gives the view a key that points at this field id, and returns what the pane shows for it.
  // DynamoDB is the target because its views have the partition key input that is looked up here.
  const getKey = (id: string) => {
    const views = mainModel.views?.map((view) => ({ ...view, viewOn: 'orders', partitionKey: ['orders', id] }));
    act(() => store.dispatch(modelReplaced({ model: { ...mainModel, appTarget: 'DYNAMODB', views } })));
    select('view', 'openOrders');
    return inputOf('Partition key (hash)').value;
  };
  // "gone" is no field of orders, so the input stays empty instead of showing the raw id.
  expect(['buyer', 'gone'].map(getKey)).toEqual(['buyer', '']);
});

test('a name that is left empty stays as it was', () => {
  const input = inputOf('Collection name');
  // A single space counts as empty, too. Enter then restores the old name and adds no undo step.
  type(input, ' ');
  press(input, 'Enter');
  expect([input.value, nameOfOrders(), stepCount()]).toEqual(['orders', 'orders', 0]);
});

test('Enter in the name of a new item goes back at once to the tree where it was added, so that no key is lost', () => {
  // Stands in for the tree of the window, which isn't rendered here. It has one row that can take
  // the focus, with a button inside.
  const tree = document.body.appendChild(document.createElement('div'));
  tree.role = 'tree';
  tree.innerHTML = '<div tabindex="0"><button></button></div>';
  // The focus has to be in the tree before the selection changes, as that is the place to return
  // to.
  tree.querySelector('button')?.focus();
  const selectedObject = { category: 'collection', path: ['customers'] } as const;
  act(() => store.dispatch(selectionChanged({ selectedObject, selectedObjects: [], focusNameField: true })));
  const input = inputOf('Collection name');
  expect(document.activeElement).toBe(input);
  type(input, 'people');
  press(input, 'Enter');

  // The focus lands on the row, not on the button inside it that had the focus before.
  expect(document.activeElement).toBe(tree.firstChild);
  expect(store.getState().mainModel.collections?.[0]?.collectionName).toBe('people');
});

test('who asks for a property finds it on its tab, with the focus', () => {
  // Opens a different tab first, so that the sought property can't be in view by chance.
  act(() => store.dispatch(propertiesTabShown('Indexes')));
  const selectedObject = { category: 'collection', path: ['orders'] } as const;
  act(() => store.dispatch(selectionChanged({ selectedObject, selectedObjects: [], soughtProperty: 'Comments' })));
  expect(document.activeElement).toBe(inputOf('Comments'));
  // Another tab can be opened again.
  act(() => store.dispatch(propertiesTabShown('Indexes')));
  // Inputs of a tab that isn't open aren't in the document, so the lookup finds nothing. It also
  // shows that the earlier request for "Comments" doesn't hold its tab open.
  expect(inputOf('Comments')).toBeUndefined();
});

test('what is being typed belongs to its item when another one is selected, and counts when the model is saved', () => {
  // There is no Enter here: the draft is still open when the selection moves on.
  type(inputOf('Collection name'), 'sales');
  select('collection', 'customers');
  // The text went to orders, the item it was typed for, and the input now shows the name of
  // customers.
  expect([nameOfOrders(), inputOf('Collection name').value]).toEqual(['sales', 'customers']);

  const input = inputOf('Collection name');
  act(() => input.focus());
  type(input, 'people');
  // Ends the typing from outside, with the focus still in the input, and the draft reaches the
  // model without Enter. The void keeps act from receiving a result that it might wait for.
  act(() => void endTyping());
  expect(store.getState().mainModel.collections?.[0]?.collectionName).toBe('people');
});

test('when an undo selects something else, what is typed next doesn’t change that', () => {
  const input = inputOf('Collection name');
  act(() => input.focus());
  type(input, 'sales');
  press(input, 'Enter');
  // With no tree to go back to, Enter leaves the focus in the input. That is the state in which
  // further typing could reach the wrong item.
  expect(document.activeElement).toBe(input);
  // Changes the selection from outside the pane, in the way an undo would.
  select('collection', 'customers');
  // The body has the focus when no element has it, so the next keys don't go into the name of
  // customers.
  expect(document.activeElement).toBe(document.body);
});

test('what is wrong is said under the input, already while it is typed', () => {
  const input = inputOf('Collection name');
  // Looks the message up anew each time, because its element comes and goes with the problem.
  const message = () => input.closest('.property')?.querySelector('.message')?.textContent.trim();
  type(input, 'a$b');
  expect(message()).toContain('Names cannot be empty, contain "$"');
  // The two checks differ in time: a forbidden character is reported while typing, but a name that
  // another collection has is reported only after Enter.
  type(input, 'customers');
  expect(message()).toBeUndefined();
  press(input, 'Enter');
  expect(message()).toBe('Another collection has this name. Choose a different one.');

  // A technical name is held to the same rule.
  const technicalName = inputOf('Technical name');
  type(technicalName, 'a$b');
  expect(technicalName.closest('.property')?.textContent).toContain('Names cannot be empty, contain "$"');
});

test('a number beyond the limits stays in its input, which says what it takes, and isn’t made another one', () => {
  select('field', 'customers', 'address', 'city');
  const input = inputOf('Min length');
  const message = () => input.closest('.property')?.querySelector('.message')?.textContent.trim();
  // Reads the model itself, so that what the input shows and what is stored can be compared.
  const stored = () => getItemByPath(store.getState().mainModel, ['customers', 'address', 'city'])?.minLength;
  // 7 is taken first, so there is a valid value to fall back on. -5 then stays in the input with
  // its message, while the model keeps 7.
  type(input, '7');
  press(input, 'Enter');
  type(input, '-5');
  press(input, 'Enter');
  expect([input.value, message(), stored()]).toEqual(['-5', 'Enter a number of at least 0.', 7]);

  // A valid number clears the message and replaces the stored 7.
  type(input, '5');
  press(input, 'Enter');
  expect([input.value, message(), stored()]).toEqual(['5', undefined, 5]);
});

test('a text that isn’t JSON is marked where only JSON is read', () => {
  const { mainModel } = store.getState();
  // The text breaks off after the colon, so it can't be parsed, and the fault is on its first and
  // only line.
  const field = { id: 'f', type: 'document', childType: 'object', name: 'f', dependentSchemas: '{"a": ' };
  const collections = [{ id: 'orders', collectionName: 'orders', properties: [field] }];
  act(() =>
    store.dispatch(modelReplaced({ model: { ...mainModel, appTarget: 'JSON', dbVersion: '2020-12', collections } })),
  );
  select('field', 'orders', 'f');
  expect(inputOf('Dependent schemas').closest('.property')?.querySelector('.message')?.textContent.trim()).toBe(
    'This is not valid JSON. Correct line 1, or clear the text.',
  );
});

test('while several items are selected, the pane says which of them it edits', () => {
  const selectedObjects = ['buyer', 'orderId'].map((id) => ({ category: 'field', path: ['orders', id] }) as const);
  // The second of the two is the selected object, and so the one that the hint must name, whatever
  // the order of the list.
  act(() => store.dispatch(selectionChanged({ selectedObject: selectedObjects[1]!, selectedObjects })));
  expect(document.querySelector('.properties .hint')?.textContent).toBe(
    '2 are selected. What you change here changes only “orderId”.',
  );
});

/** Shows an entity of a target that has these properties. */
const showOwnProperties = (...structure: readonly object[]) => {
  // The properties are laid over the example plugin, which supplies the rest of a complete target.
  const own = { properties_pane: { entity_level: { entityLevelConfig: { structure } } } };
  const target = buildTarget(mergePluginTrees(own, examplePluginTree));
  const { targets, mainModel } = store.getState();
  // The target is registered before the model refers to it by its link.
  act(() => {
    store.dispatch(targetsChanged(setConfigsByTarget(targets, target)));
    store.dispatch(modelReplaced({ model: { ...mainModel, appTarget: target.target.link } }));
  });
};

test('what a target only shows can’t be edited, and a list may have each entry once', () => {
  // Uses the keyword as the name, too, so that a test can find the control and the stored value by
  // one word.
  const property = (propertyKeyword: string, propertyType: string, others: object) => {
    return { propertyName: propertyKeyword, propertyKeyword, propertyType, ...others };
  };
  const structure = [property('user', 'text', {})];
  showOwnProperties(
    property('words', 'text', { multi: true, uniqueItems: true }),
    ...['multiselect', 'colorPicker', 'fieldList', 'details', 'group', 'block'].map((type) =>
      property(`own ${type}`, type, { readonly: true, structure }),
    ),
  );
  // Disabled buttons are left out by the selector, and those of the pane itself by the "own " in
  // the label. Of the six read-only types, just the group and the block may still have an enabled
  // button.
  const enabled = [...document.querySelectorAll<HTMLButtonElement>('.properties button:enabled')];
  // These only open and close.
  expect(enabled.flatMap(({ ariaLabel }) => (ariaLabel?.includes('own ') ? ariaLabel : []))).toEqual([
    'own group',
    'own block',
  ]);

  // The inputs are searched again for each word, since the list changes after each Enter; the last
  // one is where a new entry goes.
  for (const word of ['a', 'b', 'a']) {
    const input = [...document.querySelectorAll<HTMLInputElement>('input[aria-label="words"]')].at(-1)!;
    type(input, word);
    press(input, 'Enter');
  }
  // The second "a" was typed and entered like the others, but the list keeps its two entries.
  expect(getProperty(store.getState().mainModel.collections?.[1], 'words')).toEqual(['a', 'b']);
});

test('choices of a target’s own are shown by their names, and kept as their values', () => {
  // One value is a number on purpose: a select gives back text, so this shows whether the original
  // value is kept.
  const options = [
    { name: 'Gold', value: 'g' },
    { name: 'Third class', value: 3 },
  ];
  const property = {
    propertyName: 'Classes',
    propertyKeyword: 'classes',
    propertyType: 'multiselect',
    moveAction: 'moveCollectionGroupItem',
    options,
  };
  showOwnProperties(property);

  // Returns the names that were on offer before the choice, so each call tells what the earlier
  // ones left.
  const choose = (value: string) => {
    const select = inputOf('Classes') as unknown as HTMLSelectElement;
    act(() => select.focus());
    const names = [...select.options].map(({ text }) => text);
    act(() => {
      select.value = value;
      select.dispatchEvent(new Event('change', { bubbles: true }));
    });
    return names;
  };
  // After "Third class" is chosen it is no longer offered, which leaves the blank option and
  // "Gold".
  expect([choose('3'), choose('g')]).toEqual([
    ['', 'Gold', 'Third class'],
    ['', 'Gold'],
  ]);
  // The text "3" from the select is stored as the number 3, in the order of choosing.
  expect(getProperty(store.getState().mainModel.collections?.[1], 'classes')).toEqual([3, 'g']);
  expect([...document.querySelectorAll('.tag .name')].map(({ textContent }) => textContent)).toEqual([
    'Third class',
    'Gold',
  ]);

  // The first tag is the one that is found, so 3 moves behind "g".
  act(() => document.querySelector<HTMLElement>('.tag [aria-label="Move down"]')?.click());
  expect(getProperty(store.getState().mainModel.collections?.[1], 'classes')).toEqual(['g', 3]);
});

test('what is chosen in a window of its own is chosen by a click on its input, too', () => {
  select('field', 'orders', store.getState().mainModel.collections?.[1]?.properties?.[0]?.id ?? '');
  // A mouseup on the input is enough; no button is pressed. The dialog isn't drawn here, so its
  // request in the store is what shows that it was opened.
  act(() => void inputOf('Foreign collection').dispatchEvent(new MouseEvent('mouseup', { bubbles: true })));

  expect(store.getState().dialogs.map(({ request }) => request)).toMatchObject([{ title: 'Foreign collection' }]);
});

test('nothing can be typed where the model is only shown', () => {
  act(() => store.dispatch(readOnlyModeChanged('historyMode')));
  const inputs = [...document.querySelectorAll<HTMLInputElement>('.property :is(input, select)')];
  // An input may be disabled or read-only. A select has no readOnly, which makes it undefined, so
  // a select passes only if it is disabled.
  expect(inputs.filter(({ disabled, readOnly }) => !disabled && !readOnly)).toEqual([]);
});

test('a field whose type the target doesn’t know can be named, and given a type that it knows', () => {
  const { mainModel } = store.getState();
  const isBuyer = ({ id }: { readonly id: string }) => id === 'buyer';
  // Gives the field a type that the target doesn't have, and leaves the other fields as they are.
  const collections = mainModel.collections?.map((entity) => ({
    ...entity,
    properties: entity.properties?.map((field) => (isBuyer(field) ? { ...field, type: 'gone' } : field)) ?? [],
  }));
  act(() => store.dispatch(modelReplaced({ model: { ...mainModel, collections: collections ?? [] } })));
  select('field', 'orders', 'buyer');

  // The unknown type is shown as it is, rather than as a blank or as some other type.
  expect([inputOf('Name').value, inputOf('Type').value]).toEqual(['buyer', 'gone']);
  act(() => {
    inputOf('Type').value = 'string';
    inputOf('Type').dispatchEvent(new Event('change', { bubbles: true }));
  });
  // The field is found by its id and has kept its name, so changing the type didn't replace it by
  // a new one.
  expect(store.getState().mainModel.collections?.[1]?.properties?.find(isBuyer)).toMatchObject({
    name: 'buyer',
    type: 'string',
  });
});

test('a relationship’s name is edited with the field that refers', () => {
  select('field', 'orders', 'buyer');
  const input = inputOf('Relationship name');
  type(input, 'bought by');
  press(input, 'Enter');
  // The name is stored in the relationship, although the selected item is the field "buyer".
  expect(store.getState().mainModel.relationships?.[0]?.name).toBe('bought by');
});

test('the two names of an item can be coupled unless its target has no convention for them', () => {
  // Counts the toggle buttons beside the properties of an item, recognised by aria-pressed, after
  // selecting it.
  const countSwitches = (...item: Parameters<typeof select>) => {
    select(...item);
    return document.querySelectorAll('.property [aria-pressed]').length;
  };
  const countAll = () => [countSwitches('field', 'orders', 'buyer'), countSwitches('relationship', 'places')];
  // The baseline matters: without it, the zeros below would also come out if the selector found
  // nothing at all.
  expect(countAll()).toEqual([2, 2]);

  // Names both levels, because fields and relationships are switched off separately.
  const featuresConfigJSON = { disableNamingConvention: ['fieldLevel', 'relationshipLevel'] };
  const registry = setConfigsByTarget(store.getState().targets, { ...mongoDbTarget, featuresConfigJSON });
  // The pane follows the new registry without being rendered anew.
  act(() => store.dispatch(targetsChanged(registry)));
  expect(countAll()).toEqual([0, 0]);
});

test('a value that doesn’t look like its type is told what that looks like', () => {
  select('field', 'orders', 'buyer');
  const input = inputOf('Default');
  const message = () => input.closest('.property')?.querySelector('.message')?.textContent.trim();
  // Neither value is confirmed with Enter, so the format is checked while typing. An ObjectId is
  // written as 24 hexadecimal digits, which "Ann" isn't and the second text is.
  type(input, 'Ann');
  expect(message()).toContain('Incorrect format of ObjectId.');
  type(input, '507f1f77bcf86cd799439011');
  expect(message()).toBeUndefined();
});

test('a new row of a group inside a block waits to be filled in', () => {
  const { mainModel } = store.getState();
  // The block for property names exists but its list is empty, so the row that is added is the
  // first one.
  const field = { id: 'f', type: 'document', childType: 'object', name: 'f', propertyNames: { id: 'names', enum: [] } };
  const collections = [{ id: 'orders', collectionName: 'orders', properties: [field] }];
  act(() =>
    store.dispatch(modelReplaced({ model: { ...mainModel, appTarget: 'JSON', dbVersion: '2020-12', collections } })),
  );
  select('field', 'orders', 'f');
  act(() => document.querySelector<HTMLElement>('[aria-label="Add enumeration"]')?.click());

  // The focus is in an input after the click, so the new row is there and can be typed into at
  // once.
  expect(document.activeElement?.tagName).toBe('INPUT');
});

test('lines that are pasted into a list are an entry each', () => {
  select('field', 'customers', 'address', 'city');
  // The text has Windows line ends and a final line break. Neither may show in the entries: no
  // "\r" stays, and no third, empty entry is added.
  const clipboardData = { getData: () => 'Berlin\r\nParis\r\n' };
  // A plain event with clipboardData attached serves as the paste, with getData as its one method.
  const paste = Object.assign(new Event('paste', { bubbles: true, cancelable: true }), { clipboardData });
  act(() => void inputOf('Enum').dispatchEvent(paste));
  expect(getItemByPath(store.getState().mainModel, ['customers', 'address', 'city'])?.enum).toEqual([
    'Berlin',
    'Paris',
  ]);
});

test('what is typed over a text of many lines goes on in its editor, and replaces it if it was selected', () => {
  const { mainModel } = store.getState();
  const collections = mainModel.collections?.map((entity) => ({ ...entity, description: 'one\ntwo' }));
  act(() => store.dispatch(modelReplaced({ model: { ...mainModel, collections } })));
  const input = inputOf('Description');
  // Puts the caret at the start with nothing selected. The draft still becomes "one\ntwox", so the
  // letter goes to the end of the text, not to the caret.
  input.setSelectionRange(0, 0);
  press(input, 'x');
  // With the whole text selected, the letter replaces it, and the draft is just "x".
  input.select();
  press(input, 'x');
  // The first dialog was not answered, so both requests are in the store, in the order of the key
  // presses.
  expect(store.getState().dialogs.map(({ request }) => request)).toMatchObject([
    { draft: 'one\ntwox' },
    { draft: 'x' },
  ]);
});

test('the editor of a text for people offers the date and time, that of an expression doesn’t', () => {
  select('collection', 'orders');
  // Presses the edit button of a property and returns the newest request, since earlier dialogs
  // stay open.
  const open = (name: string) => {
    act(() => document.querySelector<HTMLElement>(`[aria-label="${name}"]`)?.click());
    return store.getState().dialogs.at(-1)?.request;
  };
  expect(open('Edit description')).toMatchObject({ title: 'Description', hasTimestamp: true });
  expect(open('Edit faker function')).toMatchObject({ title: 'Faker function', hasTimestamp: false });
});

test('a new index is told that it needs a key where its key stands, and only after the person has left it', () => {
  const click = (selector: string) => act(() => document.querySelector<HTMLElement>(selector)?.click());
  // Pairs each message with the class of the element before it, which tells where in the form the
  // message stands.
  const listMessages = () =>
    [...document.querySelectorAll('.message')].map((each) => [
      each.previousElementSibling?.className,
      each.textContent?.trim(),
    ]);
  act(() =>
    [...document.querySelectorAll<HTMLElement>('[role="tab"]')].find((tab) => tab.textContent === 'Indexes')?.click(),
  );
  click('[aria-label="Add index"]');
  // The new index has no key yet, but the focus is in one of its inputs and nothing is reported.
  expect([document.activeElement?.tagName, listMessages()]).toEqual(['INPUT', []]);
  // The store is told as well, so validation is held back while the person is still filling in the
  // index.
  expect(store.getState().isValidationHeld).toBe(true);

  // Moving the focus to the button outside the index counts as leaving it. The message then
  // appears right after the key list, and validation is released.
  act(() => document.querySelector<HTMLElement>('[aria-label="Add index"]')?.focus());
  expect(listMessages()).toEqual([['key-list', 'An index needs a key. Add a field to it.']]);
  expect(store.getState().isValidationHeld).toBe(false);
});
