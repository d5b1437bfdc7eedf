/*
 * Registers the diagram pages and the dialog for diagram views with the window. Each page names
 * the kinds of items it can show, and some add a condition on the target.
 */
import { lazy } from 'react';
import { checkFeature, hasGraphDiagram } from '../../config/features/features.ts';
import { dialogView } from '../frame/dialogs/dialogViews.tsx';
import type { Screens } from '../frame/registerScreens.tsx';
import { getTarget } from '../store/targets.ts';
import { DefinitionsPage } from './definitions/DefinitionsPage.tsx';
import { DiagramPage } from './page/DiagramPage.tsx';
import { DiagramViewDialog } from './page/DiagramViewDialog.tsx';
import { diagramViewDialog } from './page/editDiagramView.ts';
import { treePages } from './tree/treePages.tsx';

export const screens: Screens = {
  dialogs: [dialogView(diagramViewDialog, DiagramViewDialog)],
  pages: [
    {
      name: 'graphdiagram',
      order: -1,
      text: 'CENTRAL_PANE___TAB_GRAPH_DIAGRAM',
      of: ['model', 'diagramView'],
      // Without graph support in the target this page is left out, whereas the diagram page below
      // has no such condition. Its code is imported only when the page is first rendered.
      isVisible: (state) => hasGraphDiagram(getTarget(state)),
      View: lazy(async () => ({ default: (await import('./graph/GraphPage.tsx')).GraphPage })),
    },
    { name: 'diagram', order: 0, text: 'CENTRAL_PANE___TAB_DIAGRAM', of: ['model', 'diagramView'], View: DiagramPage },
    ...treePages,
    {
      name: 'definitionsdiagram',
      order: 25,
      text: 'CENTRAL_PANE___TAB_DEFINITIONS_DIAGRAM',
      of: ['model'],
      // The condition reads the target from the state, so the page follows the model that is open.
      isVisible: (state) => checkFeature(getTarget(state), 'erdDefinitions.enabled'),
      View: DefinitionsPage,
    },
  ],
};
