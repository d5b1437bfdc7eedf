/*
 * Offers the commands of diagrams and tree together; on equal ids the tree's win.
 */
import type { Feature } from '../frame/feature.ts';
import { diagramCommands } from './page/diagramCommands.ts';
import { treeCommands } from './tree/collapseNodes.ts';

export const diagramFeature: Feature = {
  commands: { ...diagramCommands, ...treeCommands },
};
