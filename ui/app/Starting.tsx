import { getText } from '../../config/texts/getText.ts';
import { Logo } from '../frame/Logo.tsx';

/** Stands in the window while the plugins load. It is seen only after a moment: a quick start doesn't flash. */
export const Starting = () => (
  <div className="starting" role="status">
    <Logo />
    {getText('WELCOME_PAGE___CONFIGURATIONS_ARE_LOADING')}
  </div>
);
