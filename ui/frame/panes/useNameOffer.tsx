import { useEffect, useEffectEvent } from 'react';
import { nameFieldFocused } from '../../store/selection.ts';
import type { WindowState } from '../../store/state.ts';
import { useWindowState, useWindowStore } from '../hooks.tsx';
import { isPaneShown } from './panes.ts';

const isAskedElsewhere = ({ selection, panes }: WindowState): boolean =>
  Boolean(selection.focusNameField) && !isPaneShown(panes, 'propertiesPane');

/** The name of a new item is typed in the properties pane. While that is hidden, the first view that can offers it. */
export const useNameOffer = (tryToOffer: () => boolean): void => {
  const { dispatch, getState } = useWindowStore();
  const isAsked = useWindowState(isAskedElsewhere);
  const offer = useEffectEvent(() => {
    if (isAskedElsewhere(getState()) && tryToOffer()) dispatch(nameFieldFocused());
  });
  useEffect(() => {
    if (isAsked) offer();
  }, [isAsked]);
};
