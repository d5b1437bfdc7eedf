import type { Point } from '../../../model/layout.ts';
import type { CommandId } from '../../frame/commands/commandId.ts';
import { createSlice } from '../../store/slice.ts';
import type { Thunk } from '../../store/store.ts';
import { createContainer } from '../containers/containerForm.ts';
import { addEntityFromUi } from '../entities/addEntity.ts';
import { addViewFromUi } from '../entities/addView.ts';
import { addAnnotation } from './addAnnotation.ts';

/** What commands that add an object do when a person has pointed at its place on a diagram. */
export const addAtPoint: Partial<Record<CommandId, (position: Point) => Thunk<unknown>>> = {
  addContainer: (position) => createContainer({ position }),
  addEntity: (position) => addEntityFromUi({ position }),
  addView: (position) => addViewFromUi({ position }),
  addAnnotation: (position) => addAnnotation({ type: 'annotation', position }),
  addRectangle: (position) => addAnnotation({ type: 'rectangle', position }),
};

declare module '../../store/state.ts' {
  interface WindowState {
    readonly draggedCommand: CommandId | null;
  }
}

/** One of those commands, while its button is dragged from the toolbar. */
const draggedCommand = createSlice('draggedCommand', null, {
  commandDragged: (_, command: CommandId | null): CommandId | null => command,
});

export const { commandDragged } = draggedCommand.actions;
