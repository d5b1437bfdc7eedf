import type { ComponentProps } from 'react';
import { ToolButton } from '../look/ToolButton.tsx';
import type { Thunk } from '../store/store.ts';
import { useWindowDispatch } from './hooks.tsx';

interface ActionButtonProps extends Omit<ComponentProps<typeof ToolButton>, 'onPress'> {
  readonly run: Thunk;
}

/** A tool's button for an operation that is no command. */
export const ActionButton = ({ run, ...button }: ActionButtonProps) => {
  const dispatch = useWindowDispatch();
  return <ToolButton {...button} onPress={() => dispatch(run)} />;
};
