import { getTargetText } from '../../../config/texts/getText.ts';
import type { WindowState } from '../../store/state.ts';
import { getTarget } from '../../store/targets.ts';

/** Which end of a relationship is the parent that is drawn on a diagram. With Ctrl, people choose another direction. */
export const isDrawnFromParent = ({ options: { general } }: WindowState, isAlternative: boolean): boolean =>
  (isAlternative ? general.fkBehaviorCtrlDnd : general.fkBehaviorDnd) !== 'childToParent';

export const nameDrawnEnds = (state: WindowState, isAlternative: boolean): readonly [from: string, to: string] => {
  const target = getTarget(state);
  const parent = getTargetText(target, 'DIAGRAM___PRIMARY_KEY_END');
  const child = getTargetText(target, 'DIAGRAM___FOREIGN_KEY_END');
  return isDrawnFromParent(state, isAlternative) ? [parent, child] : [child, parent];
};

/** Says which end to begin at, for people who began at the wrong one. */
export const explainDrawnEnds = (state: WindowState): string => {
  const target = getTarget(state);
  const [from, to] = nameDrawnEnds(state, false).map((name) => name.toLowerCase()) as [string, string];
  const isTurnedByKey = isDrawnFromParent(state, true) !== isDrawnFromParent(state, false);
  return [
    getTargetText(target, 'DIAGRAM___DRAW_FROM_TO', { from, to }),
    ...(isTurnedByKey ? [getTargetText(target, 'DIAGRAM___DRAW_THE_OTHER_WAY')] : []),
  ].join(' ');
};
