import type { Screens } from '../frame/registerScreens.tsx';
import { DiagramPage } from './page/DiagramPage.tsx';
import { treePages } from './tree/treePages.tsx';

export const screens: Screens = {
  pages: [
    { name: 'diagram', order: 0, text: 'CENTRAL_PANE___TAB_DIAGRAM', of: ['model', 'diagramView'], View: DiagramPage },
    ...treePages,
  ],
};
