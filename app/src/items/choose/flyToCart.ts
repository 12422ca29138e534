/** Shows that something went into the cart: a dot flies from the tap to the cart's icon. */
export function flyToCart({ clientX, clientY, currentTarget }: MouseEvent) {
  const screen = (currentTarget as HTMLElement | null)?.closest<HTMLElement>('.screen')
  const cart = screen?.querySelector('.cart')?.getBoundingClientRect()
  if (!screen || !cart || matchMedia('(prefers-reduced-motion)').matches) return
  const origin = screen.getBoundingClientRect()
  const dot = Object.assign(document.createElement('i'), { className: 'flying' })
  screen.append(dot)
  const at = (x: number, y: number) => `translate(${x - origin.left}px, ${y - origin.top}px)`
  const end = at(cart.left + cart.width / 2, cart.top + cart.height / 2)
  const way = dot.animate(
    [
      { transform: at(clientX, clientY) },
      { transform: `${at((clientX + cart.left) / 2, clientY - 40)}`, offset: 0.4 },
      { transform: `${end} scale(0.3)` },
    ],
    { duration: 420, easing: 'ease-in' },
  )
  way.onfinish = way.oncancel = () => dot.remove()
}
