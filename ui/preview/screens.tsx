import { lazy } from 'react';
import { checkFeature } from '../../config/features/features.ts';
import type { Screens } from '../frame/registerScreens.tsx';
import { getTarget } from '../store/targets.ts';

const PreviewPage = lazy(async () => ({ default: (await import('./PreviewPage.tsx')).PreviewPage }));

export const screens: Screens = {
  pages: [
    {
      name: 'jsonpreview',
      order: 40,
      text: 'CENTRAL_PANE___JSON_PREVIEW',
      of: ['collection', 'view', 'graphConnection'],
      isVisible: (state) => !checkFeature(getTarget(state), 'disableJsonPreview'),
      View: PreviewPage,
    },
  ],
};
