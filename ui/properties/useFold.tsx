import { useWindowDispatch, useWindowState } from '../frame/hooks.tsx';
import { propertyGroupToggled } from './propertiesPane.ts';

/** Whether a group or a row shows what is in it. It stays so while other items are looked at. */
export const useFold = (
  place: string,
  isOpenAtFirst: boolean,
): readonly [isOpen: boolean, toggle: (isOpen?: boolean) => void] => {
  const dispatch = useWindowDispatch();
  const isOpen = useWindowState(({ propertiesPane }) => propertiesPane.toggled[place]) ?? isOpenAtFirst;
  return [isOpen, (wanted = !isOpen) => dispatch(propertyGroupToggled({ place, isOpen: wanted }))];
};
