/*
 * Checks how `getPages` chooses and sorts pages for a diagram view and for a model. The pages go
 * into the registry that `places.tsx` keeps for the whole module, and a second page of the same
 * name throws, so they are registered once, before the test runs.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import { builtInRegistry, setConfigsByTarget } from '../../config/registry/targetRegistry.ts';
import { createShopStore } from '../../testing/exampleShop.ts';
import { getPages, registerPage } from './places.tsx';

for (const [order, name] of ['diagram', 'graphdiagram', 'script'].entries()) {
  registerPage({ name, order, text: 'CENTRAL_PANE___TAB_DIAGRAM', of: ['model', 'diagramView'], View: () => null });
}

test('a diagram view has the pages that its target lists as visible, in that order', () => {
  // Differs from the registered order on purpose. "unknown" has no page and "graphdiagram" is not
  // visible, so both drop out.
  const diagramViewLevel = ['script', 'graphdiagram', 'unknown', 'diagram'].map((tabKeyword) => ({
    tabKeyword,
    name: tabKeyword,
    link: `/${tabKeyword}`,
    disabled: false,
    visible: tabKeyword !== 'graphdiagram',
  }));
  const { centralPaneConfigJSON: config } = mongoDbTarget;
  // Copies each level on the way down, so the shared `mongoDbTarget` stays unchanged.
  const dbLevel = { ...config.dbLevel, tabsConfig: { ...config.dbLevel.tabsConfig, diagramViewLevel } };
  const target = { ...mongoDbTarget, centralPaneConfigJSON: { ...config, dbLevel } };
  const state = { ...createShopStore().getState(), targets: setConfigsByTarget(builtInRegistry, target) };

  expect(getPages(state, 'diagramView').map(({ name }) => name)).toEqual(['script', 'diagram']);
  expect(getPages(state, 'model').map(({ name }) => name)).toEqual(['diagram', 'graphdiagram', 'script']);
});
