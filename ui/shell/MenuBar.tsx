/*
 * Draws the logo and a button that switches between light and dark; App carries the outcome to the
 * page as an attribute of the document element.
 */
import { Icon } from '../look/Icon.tsx';
import { toggleAppearance } from './appearance.ts';
import { useWindowDispatch } from './hooks.tsx';
import { Logo } from './Logo.tsx';

export const MenuBar = () => {
  const dispatch = useWindowDispatch();
  return (
    <header className="menu-bar">
      <Logo />
      <button className="tool push" title="Light or dark" aria-label="Light or dark" onClick={() => dispatch(toggleAppearance)}>
        <Icon name="contrast" />
      </button>
    </header>
  );
};
