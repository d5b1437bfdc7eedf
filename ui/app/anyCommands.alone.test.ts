/*
 * Walks at random through the context menus of the example shop, once for each built-in target, to
 * look for any sequence of commands that breaks the model. A run starts from a seed, takes ten
 * steps, and checks model and layout after each of them. At the end it undoes everything and
 * compares the result with the model it began with. The steps are collected as text, so that a
 * failed expectation shows which selections and commands led there.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { builtInTargets } from '../../config/builtInTargets.ts';
import type { TreeItem } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { getItemCategory } from '../../modelling/itemCategory.ts';
import { menuCommands } from '../browser/menus/menuCommands.ts';
import { shopLayout, shopModel } from '../../testing/exampleShop.ts';
import { findFaults } from '../../testing/invariants.ts';
import { setSelectedObject } from '../editing/selection/selectObjects.ts';
import { undo } from '../store/history.ts';
import { createWindowStore, type WindowStore } from '../store/store.ts';
import { getShownMenu, registerCommands, type ShownItem, type ShownMenu } from '../frame/commands/commands.ts';
import { contextMenus } from '../frame/commands/contextMenus.ts';
import { editingCommands } from '../editing/editingCommands.ts';
import { dropWeakReferences } from '../../testing/dropWeakReferences.ts';

// Undo has to find its way back to states that nobody holds any more.
beforeEach(dropWeakReferences);
// `void` drops the returned value, so that the hook hands nothing back to the test runner.
afterEach(() => void vi.unstubAllGlobals());

registerCommands(editingCommands);
registerCommands(menuCommands);

/** The same numbers in each run: whoever finds a fault can find it again. */
const createDice = (seed: number) => {
  // The seed must not be 0, or the state would stay 0 for good; the loop below begins at 1. The
  // product stays below 2^53, so the arithmetic is exact. Seed 1 gives 48271 first, which picks
  // index 1 from a list of ten. An empty list gives `undefined`, as the remainder by 0 is `NaN`.
  let state = seed;
  return <Item>(list: readonly Item[]): Item | undefined => {
    state = (state * 48_271) % 2_147_483_647;
    return list[state % list.length];
  };
};

/**
 * The item's own path comes first, then those of its nested fields at any depth.
 */
const listPaths = (item: TreeItem, path: IdPath): readonly IdPath[] => [
  path,
  ...(item.properties ?? []).flatMap((field) => listPaths(field, [...path, field.id])),
];

const listObjects = ({ collections, views, buckets, relationships, decorativeSymbols, diagramViews }: Model) =>
  [collections, views, buckets, relationships, decorativeSymbols, diagramViews].flatMap((list) =>
    (list ?? []).flatMap((item) => listPaths(item as TreeItem, [item.id])),
  );

/**
 * A disabled entry drops out with its whole submenu. The filter on `run` comes last, so an entry
 * that only opens a submenu is left out while its children stay.
 */
const listRunnable = (menu: ShownMenu): readonly ShownItem[] =>
  menu
    .flat()
    .filter(({ isEnabled }) => isEnabled)
    .flatMap((item) => [item, ...listRunnable(item.groups ?? [])])
    .filter(({ run }) => run);

/** Selects something, and runs something of its menu. */
const takeStep = ({ dispatch, getState }: WindowStore, pick: ReturnType<typeof createDice>): string => {
  const { mainModel } = getState();
  // In a model without objects nothing can be picked; the empty path then selects the model
  // itself.
  const path = pick(listObjects(mainModel)) ?? [];
  const category = path.length === 0 ? 'model' : getItemCategory(mainModel, path);
  dispatch(setSelectedObject({ category, path }));
  const item = pick(listRunnable(getShownMenu(getState(), contextMenus[category])));
  if (item?.run) dispatch(item.run);
  // Dialogs are answered with nothing, so that none stays open for the next step.
  for (const dialog of getState().dialogs) dialog.answer();
  return `${category} ${path.join('/')}: ${item?.text}`;
};

test.each(builtInTargets.map(({ target }) => target.link))(
  'whatever is chosen in menus, a model of %s stays sound, and all of it can be undone',
  (appTarget) => {
    const mainModel = { ...shopModel, appTarget };
    for (let seed = 1; seed <= 100; seed += 1) {
      const store = createWindowStore({ services: {} as never, preloadedState: { mainModel, layout: shopLayout } });
      const pick = createDice(seed);
      const steps: string[] = [];
      for (let count = 0; count < 10; count += 1) {
        steps.push(takeStep(store, pick));
        expect(findFaults(store.getState().mainModel, store.getState().layout), steps.join('\n')).toEqual([]);
      }
      while (store.getState().history.undoable.length > 0) store.dispatch(undo);
      expect(store.getState().mainModel, steps.join('\n')).toEqual(mainModel);
    }
  },
);
