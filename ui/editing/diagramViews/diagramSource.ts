import type { DiagramSource } from '../../../diagrams/scene/diagramContent.ts';
import type { WindowState } from '../../store/state.ts';
import { getTarget } from '../../store/targets.ts';

/** The open model, as its diagrams are measured, arranged and painted from it. */
export const getDiagramSource = (state: WindowState): DiagramSource => ({
  model: state.mainModel,
  layout: state.layout,
  target: getTarget(state),
  options: state.options,
});
