import { Icon } from '../look/Icon.tsx';

/** The contexts of the window. Each appears with the feature that fills it. */
export const ActivityBar = () => (
  <nav className="activity-bar">
    <button className="activity-bar-item selected" title="Welcome page" aria-label="Welcome page">
      <Icon name="house" />
    </button>
  </nav>
);
