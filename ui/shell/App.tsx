import { useLayoutEffect } from 'react';
import { ActivityBar } from './ActivityBar.tsx';
import { getAppearance } from './appearance.ts';
import { useWindowState } from './hooks.tsx';
import { MenuBar } from './MenuBar.tsx';

/** The window's frame. What fills it belongs to the folders of the things that a person does there. */
export const App = () => {
  const appearance = useWindowState((state) => getAppearance(state.appearance));
  useLayoutEffect(() => {
    document.documentElement.dataset['appearance'] = appearance;
  }, [appearance]);

  return (
    <div className="window">
      <MenuBar />
      <ActivityBar />
      <main className="pane welcome">
        <div className="canvas" />
      </main>
    </div>
  );
};
