import { getText } from '../../config/texts/getText.ts';
import { Icon } from '../look/Icon.tsx';

/** On a closed row: the way to a wrong value that is out of sight. */
export const FaultMark = () => (
  <span className="fault-mark" title={getText('TOOLTIPS___ITEM_HAS_ERROR')}>
    <Icon name="circleX" className="icon error" />
  </span>
);

/** On a tab: it takes no room there, or one fault would push other tabs out of sight. */
export const FaultDot = () => {
  const text = getText('TOOLTIPS___ITEM_HAS_ERROR');
  return <span className="fault-dot" role="img" aria-label={text} title={text} />;
};
