import { getText } from '../../config/texts/getText.ts';
import { Icon } from '../look/Icon.tsx';

/** On a tab or a closed row: the way to a wrong value that is out of sight. */
export const FaultMark = () => (
  <span className="fault-mark" title={getText(undefined, 'TOOLTIPS___ITEM_HAS_ERROR')}>
    <Icon name="circleX" className="icon error" />
  </span>
);
