interface FolderTrailProps {
  readonly title?: string | undefined;
  readonly steps: readonly TrailStep[];
}

export interface TrailStep {
  readonly key: string;
  readonly name: string;
  readonly onPress: () => void;
}

/** The way to the shown folder. Each step of it is a button. */
export const FolderTrail = ({ title, steps }: FolderTrailProps) => (
  <div className="folder-trail" title={title}>
    {steps.map(({ key, name, onPress }, index) => (
      <button
        key={key}
        type="button"
        className="folder-step"
        aria-current={index === steps.length - 1 ? 'location' : undefined}
        onClick={onPress}
      >
        {name}
      </button>
    ))}
  </div>
);
