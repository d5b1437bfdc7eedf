import { createContainerFinder } from '../../../diagrams/layout/containers.ts';
import type { Id } from '../../../model/ids.ts';
import type { WindowState } from '../../store/state.ts';

/** The container that a person is working in: the selected one, or that of the selected object or field. */
export const findSelectedContainer = ({ mainModel, selection }: WindowState): Id | undefined => {
  const { category, path } = selection.selectedObject;
  return category === 'bucket' ? path[0] : createContainerFinder(mainModel)(path[0] ?? '');
};
