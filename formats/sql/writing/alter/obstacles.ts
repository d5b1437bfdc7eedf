/** The reason why something has to make room for a while: a change of what it uses, or a deletion. */
export type Obstacle = 'change' | 'deletion';

export const joinObstacles = (obstacles: readonly (Obstacle | undefined)[]): Obstacle | undefined =>
  obstacles.includes('change') ? 'change' : obstacles.find((each) => each !== undefined);
