import { createContainerFinder } from '../../../diagrams/layout/containers.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { WindowState } from '../../store/state.ts';

/** The container that a person is working in: the selected one, or that of the selected object or field. */
export const findSelectedContainer = ({ mainModel, selection }: WindowState): Id | undefined => {
  const { category, path } = selection.selectedObject;
  if (category === 'bucket') return path[0];
  const find = createContainerFinder(mainModel);
  if (category !== 'relationship') return find(path[0] ?? '');

  // A relationship is where its ends are, or in the only container there is.
  const { parentCollection = '', childCollection = '' } = indexById(mainModel.relationships).get(path[0] ?? '') ?? {};
  const [only, ...others] = mainModel.buckets ?? [];
  return find(childCollection) ?? find(parentCollection) ?? (others.length === 0 ? only?.id : undefined);
};
