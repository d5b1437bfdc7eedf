import type { Screens } from '../frame/registerScreens.tsx';
import { ObjectBrowser } from './ObjectBrowser.tsx';
import { SchemaPage } from './schema/SchemaPage.tsx';
import { canHaveInternalDefinitions, hasModelDefinitions } from './schema/schemaRows.ts';

export const screens: Screens = {
  places: { objectBrowser: ObjectBrowser },
  pages: [
    {
      name: 'schema',
      order: 10,
      text: 'CENTRAL_PANE___TAB_SCHEMA',
      of: ['collection', 'view', 'graphConnection'],
      View: SchemaPage,
    },
    {
      name: 'internaldefinitions',
      order: 20,
      text: 'CENTRAL_PANE___TAB_INTERNAL_DEFINITIONS',
      of: ['collection'],
      isVisible: canHaveInternalDefinitions,
      View: SchemaPage,
    },
    {
      name: 'modeldefinitions',
      order: 30,
      text: 'CENTRAL_PANE___TAB_MODEL_DEFINITIONS',
      of: ['model'],
      isVisible: hasModelDefinitions,
      View: SchemaPage,
    },
  ],
};
