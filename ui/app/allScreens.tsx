/*
 * Collects the `screens` export of the `screens.tsx` in each folder beside this one, eagerly.
 */
import type { Screens } from '../frame/registerScreens.tsx';

export const allScreens = Object.values(
  import.meta.glob<Screens>('../*/screens.tsx', { eager: true, import: 'screens' }),
);
