/*
 * Registers four pages that all show a `TreePage` and differ in their tab text, their order and
 * the kinds of object they are for. Three of them carry a test of their own that decides whether
 * the tab is visible; `schema` has none and depends on the kind alone.
 */
import type { Page } from '../../frame/places.tsx';
import { canHaveInternalDefinitions, hasExternalDefinitions, hasModelDefinitions } from './shownTree.ts';
import { TreePage } from './TreePage.tsx';

export const treePages: readonly Page[] = [
  {
    name: 'schema',
    order: 10,
    text: 'CENTRAL_PANE___TAB_SCHEMA',
    of: ['collection', 'view', 'graphConnection'],
    View: TreePage,
  },
  {
    name: 'internaldefinitions',
    order: 20,
    text: 'CENTRAL_PANE___TAB_INTERNAL_DEFINITIONS',
    of: ['collection'],
    isVisible: canHaveInternalDefinitions,
    View: TreePage,
  },
  {
    name: 'modeldefinitions',
    order: 30,
    text: 'CENTRAL_PANE___TAB_MODEL_DEFINITIONS',
    of: ['model'],
    isVisible: hasModelDefinitions,
    View: TreePage,
  },
  {
    name: 'externaldefinitions',
    order: 35,
    text: 'CENTRAL_PANE___TAB_EXTERNAL_DEFINITIONS',
    of: ['model'],
    isVisible: hasExternalDefinitions,
    View: TreePage,
  },
];
