/** Large files may lie on a server of their own, by Git LFS. In their place, git keeps a few lines that say which it is. */
export const isLfsPointer = (text: string): boolean => text.startsWith('version https://git-lfs.github.com/spec/');
