import { useEffect, type ReactNode } from 'react';
import { getText } from '../../config/texts/getText.ts';
import { useWindowDispatch, useWindowState } from '../frame/hooks.tsx';
import { ToolButton } from '../look/ToolButton.tsx';
import { useRest } from '../look/useRest.tsx';
import type { Thunk } from '../store/store.ts';
import { mendLogin } from './connectRepository.ts';
import { isRepositoryLoading } from './gitContext.ts';
import { refreshLocalRepositoryData } from './repository.ts';

interface ScreenFrameProps {
  readonly title: string;
  /** Stands before the title: the way back. */
  readonly start?: ReactNode;
  /** Stand beside the title: filters, or the buttons of a table. */
  readonly tools?: ReactNode;
  /** For work of the screen's own. It rests by itself while something is done to the whole repository. */
  readonly isLoading?: boolean;
  /** Reads what the screen shows anew: all of the repository when left out. */
  readonly refresh?: Thunk<unknown>;
  readonly children: ReactNode;
}

/** What all screens of the repository have around them. */
export const ScreenFrame = ({
  title,
  start,
  tools,
  isLoading = false,
  refresh = refreshLocalRepositoryData,
  children,
}: ScreenFrameProps) => {
  const dispatch = useWindowDispatch();
  // Whoever asks for what is new while the login is refused wants that mended.
  const isRefused = useWindowState(({ gitContext }) => !gitContext.isRepoCredentialsValid);
  const isResting = useWindowState(isRepositoryLoading) || isLoading;
  const rest = useRest<HTMLDivElement>(isResting);
  // What had the focus may be gone: a row whose details are shown now, or the button of a merge that has ended.
  useEffect(() => {
    if (!isResting && document.activeElement === document.body) rest.ref.current?.focus({ preventScroll: true });
  }, [isResting, rest.ref]);
  return (
    <>
      <div className="band git-screen-band">
        {start}
        <h1 title={title}>{title}</h1>
        {tools}
        <ToolButton
          icon="refreshCw"
          className="toolbar-item push"
          text={getText('GIT_CONTEXT_TOP_BAR_PAGE_REFRESH_TOOLTIP')}
          isDisabled={isResting}
          onPress={() => void dispatch(isRefused ? mendLogin : refresh)}
        />
        {isResting && <progress className="thin" aria-label={title} />}
      </div>
      <div className="git-screen" tabIndex={-1} {...rest}>
        {children}
      </div>
    </>
  );
};
