import { useWindowDispatch, useWindowState } from '../frame/hooks.tsx';
import { isGroupOpen, propertyGroupToggled } from './propertiesPane.ts';

/** Whether a group or a row shows what is in it. It stays so while other items are looked at. */
export const useFold = (
  place: string,
  isOpenAtFirst: boolean,
): readonly [isOpen: boolean, toggle: (isOpen?: boolean) => void] => {
  const dispatch = useWindowDispatch();
  const isOpen = useWindowState((state) => isGroupOpen(state, place, isOpenAtFirst));
  return [isOpen, (wanted = !isOpen) => dispatch(propertyGroupToggled({ place, isOpen: wanted }))];
};
