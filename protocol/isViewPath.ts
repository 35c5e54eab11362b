/** Whether the page's one document answers a path. Projects and their files stand in it by their names, which may have an ending. */
export function isViewPath(path: string): boolean {
  return path.startsWith("/projects/") || !/\.\w+$/.test(path)
}
