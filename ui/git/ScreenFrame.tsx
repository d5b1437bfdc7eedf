import { useEffect, type ReactNode } from 'react';
import { getText } from '../../config/texts/getText.ts';
import { useWindowDispatch, useWindowState } from '../frame/hooks.tsx';
import { ToolButton } from '../look/ToolButton.tsx';
import { useBusy } from '../look/useBusy.tsx';
import type { Thunk } from '../store/store.ts';
import { repairLogin } from './connectRepository.ts';
import { isRepositoryLoading } from './gitContext.ts';
import { refreshLocalRepositoryData } from './repository.ts';

interface ScreenFrameProps {
  readonly title: string;
  /** Stands before the title: the button that leads back. */
  readonly start?: ReactNode;
  /** Stand beside the title: filters, or the buttons of a table. */
  readonly tools?: ReactNode;
  /**
   * For work of the screen's own. While something is done to the whole repository, the screen is disabled in any case.
   */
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
  // While the login is refused, refreshing lets the person correct that first.
  const isRefused = useWindowState(({ gitContext }) => !gitContext.isRepoCredentialsValid);
  const isDisabled = useWindowState(isRepositoryLoading) || isLoading;
  const rest = useBusy<HTMLDivElement>(isDisabled);
  // What had the focus may be gone: a row whose details are shown now, or the button of a merge that has ended.
  useEffect(() => {
    if (!isDisabled && document.activeElement === document.body) rest.ref.current?.focus({ preventScroll: true });
  }, [isDisabled, rest.ref]);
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
          isDisabled={isDisabled}
          onPress={() => void dispatch(isRefused ? repairLogin : refresh)}
        />
        {isDisabled && <progress className="thin" aria-label={title} />}
      </div>
      <div className="git-screen" tabIndex={-1} {...rest}>
        {children}
      </div>
    </>
  );
};
