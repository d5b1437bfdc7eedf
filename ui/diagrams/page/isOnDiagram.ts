/*
 * True only while a model is open and the current activity is 'modelView'.
 */
import { getActivity, isModelOpen } from '../../shell/activity.ts';
import type { WindowState } from '../../store/state.ts';

export const isOnDiagram = (state: WindowState): boolean => isModelOpen(state) && getActivity(state) === 'modelView';
