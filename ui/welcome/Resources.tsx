/*
 * Lists links to help, tutorials, samples and support on the welcome page. The list is fixed when
 * the module loads, whereas its texts are looked up at each drawing with the current wording.
 */
import { helpPage, supportMailAddress } from '../../config/texts/addresses.ts';
import { getTargetText, type TextKey } from '../../config/texts/getText.ts';
import { Icon, type IconName } from '../look/Icon.tsx';
import { useWording } from '../frame/hooks.tsx';

interface Resource {
  readonly icon: IconName;
  /**
   * A key and not a text, because the text depends on the wording, which is known only while
   * drawing. It also serves as the React key of the row, so two resources can't share a title.
   */
  readonly title: TextKey;
  readonly description: TextKey;
  /** Empty where the publisher has set none. */
  readonly address: string;
}

/**
 * The filter takes out entries without an address, so the component never draws a link that leads
 * nowhere. The const assertion keeps icons and titles as literals; as plain strings they wouldn't
 * fit IconName and TextKey.
 */
const resources: readonly Resource[] = (
  [
    {
      icon: 'bookOpen',
      title: 'WELCOME_PAGE___HELP',
      description: 'WELCOME_PAGE___HELP_DESCRIPTION',
      address: helpPage('index.html'),
    },
    {
      icon: 'circlePlay',
      title: 'WELCOME_PAGE___KNOWLEDGE_BASE',
      description: 'WELCOME_PAGE___KNOWLEDGE_BASE_DESCRIPTION',
      address: helpPage('tutorial.html'),
    },
    {
      icon: 'shapes',
      title: 'WELCOME_PAGE___SAMPLE_MODELS',
      description: 'WELCOME_PAGE___SAMPLE_MODELS_DESCRIPTION',
      address: helpPage('samples.html'),
    },
    {
      icon: 'lifeBuoy',
      title: 'WELCOME_PAGE___SUPPORT',
      description: 'WELCOME_PAGE___SUPPORT_DESCRIPTION',
      address: supportMailAddress,
    },
  ] as const
).filter(({ address }) => address !== '');

/** Where to learn and to ask. Without any address there is nothing to show. */
export const Resources = () => {
  // Called before the early return, since hooks must run in the same order each time.
  const wording = useWording();
  if (resources.length === 0) return null;
  return (
    <section className="box welcome-resources">
      <h2 className="box-header">{getTargetText(wording, 'WELCOME_PAGE___RESOURCES')}</h2>
      <ul>
        {resources.map(({ icon, title, description, address }) => (
          <li key={title}>
            <a className="welcome-row" href={address} target="_blank" rel="noreferrer">
              <Icon name={icon} />
              <span className="name">
                {getTargetText(wording, title)}
                <small>{getTargetText(wording, description)}</small>
              </span>
            </a>
          </li>
        ))}
      </ul>
    </section>
  );
};
