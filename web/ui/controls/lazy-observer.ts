/** An observer that is made with the first element it watches: what it looks through may not be in the page before. */
export function createLazyIntersectionObserver(
  tell: IntersectionObserverCallback,
  options: () => IntersectionObserverInit,
) {
  let observer: IntersectionObserver | undefined;
  return {
    observe(element: Element): void {
      observer ??= new IntersectionObserver(tell, options());
      observer.observe(element);
    },
    unobserve: (element: Element): void => observer?.unobserve(element),
    disconnect: (): void => observer?.disconnect(),
  };
}
