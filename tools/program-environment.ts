/** What the program must find in its environment when it starts. */
export const programEnvironment = {
  // Thumbnails, files and look-ups share these threads; four would leave cores idle.
  UV_THREADPOOL_SIZE: '8',
};
