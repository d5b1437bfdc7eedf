import type { Screens } from '../frame/registerScreens.tsx';
import { ObjectBrowser } from './ObjectBrowser.tsx';

export const screens: Screens = {
  places: { objectBrowser: ObjectBrowser },
};
