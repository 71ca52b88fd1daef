/** Does what was counted, and takes the count back when that fails: what no service took was never sent. */
export async function counted<T>(takeBack: () => void, sending: () => Promise<T>): Promise<T> {
  try {
    return await sending();
  } catch (error) {
    takeBack();
    throw error;
  }
}
