/*
 * Registers the pages and dialogs for scripts with the frame. Each is tied to a component whose
 * code is imported lazily, when it is first rendered, so registering them needs only their
 * declarations.
 */
import { lazy } from 'react';
import type { TextKey } from '../../config/texts/getText.ts';
import { dialogView } from '../frame/dialogs/dialogViews.tsx';
import type { Page } from '../frame/places.tsx';
import type { Screens } from '../frame/registerScreens.tsx';
import { generationOptionsDialog } from './generationOptionsDialog.ts';
import { applyResultDialog, scriptLogDialog } from './scriptLog.ts';
import { scriptDialog } from './scriptOrder.ts';
import { listPanelKinds, type ScriptPage } from './panels.ts';

/**
 * React's lazy expects a module with a default export, while these components are exported by
 * name, hence the wrapping.
 */
const ScriptPanel = lazy(async () => ({ default: (await import('./ScriptPanel.tsx')).ScriptPanel }));
const ScriptDialog = lazy(async () => ({ default: (await import('./ScriptDialog.tsx')).ScriptDialog }));
const GenerationOptions = lazy(async () => ({ default: (await import('./GenerationOptions.tsx')).GenerationOptions }));
const ApplyResultDialog = lazy(async () => ({ default: (await import('./ApplyResultDialog.tsx')).ApplyResultDialog }));
const LogDialog = lazy(async () => ({ default: (await import('./LogDialog.tsx')).LogDialog }));

const scriptPage = (name: ScriptPage, text: TextKey, order: number): Page => ({
  name,
  text,
  order,
  of: ['model', 'collection', 'view'],
  // The page depends on the tab in front: the DDL page, for one, is hidden where the target's own
  // script has the same text.
  isVisible: (state) => listPanelKinds(state, name).length > 0,
  // This function is made once for each page, when the module loads. Made anew at each render, it
  // would be a new component type to React, and the panel would lose its state.
  View: () => <ScriptPanel page={name} />,
});

export const screens: Screens = {
  pages: [
    scriptPage('forward_engineering', 'CENTRAL_PANE___FE_SCRIPT', 80),
    scriptPage('ddl', 'CENTRAL_PANE___DDL_SCRIPT', 81),
  ],
  dialogs: [
    dialogView(applyResultDialog, ApplyResultDialog),
    dialogView(scriptLogDialog, LogDialog),
    dialogView(scriptDialog, ScriptDialog),
    dialogView(generationOptionsDialog, GenerationOptions),
  ],
};
