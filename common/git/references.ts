// What git can't take for anything else: a branch, a tag, a file and the branch of a remote may all have one name.

export const toBranchReference = (name: string): string => `refs/heads/${name}`;
/** `name`: "origin/main". */
export const toRemoteReference = (name: string): string => `refs/remotes/${name}`;
export const toTagReference = (name: string): string => `refs/tags/${name}`;

/** "origin/main", of a branch or a tag. Git's own short names are longer where there are two of that name. */
export const toShortName = (reference: string): string => reference.replace(/^refs\/(heads|remotes|tags)\//, '');
