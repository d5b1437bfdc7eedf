import { useWindowDispatch, useWindowState } from '../frame/hooks.tsx';
import { propertyGroupToggled } from './propertiesPane.ts';

/** Whether a group or a row shows what is in it. It stays so while other items are looked at. */
export const useFold = (
  place: string,
  isOpenAtFirst: boolean,
): readonly [isOpen: boolean, toggle: (isOpen?: boolean) => void] => {
  const dispatch = useWindowDispatch();
  const isCollapsed = useWindowState(({ propertiesPane }) => propertiesPane.collapsedNodes[place]) ?? !isOpenAtFirst;
  const isOpen = !isCollapsed;
  return [isOpen, (wanted = !isOpen) => dispatch(propertyGroupToggled({ place, isOpen: wanted }))];
};
