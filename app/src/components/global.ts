// What every screen can use by its tag alone.
import addPicture from './addPicture.vue'
import empty from './empty.vue'
import onloading from './onloading.vue'
import scrollList from './scrollList.vue'
import user from './user.vue'
import videoTutorials from './videoTutorials.vue'

export const globalComponents = { scrollList, onloading, empty, user, addPicture, videoTutorials }

type Global = typeof globalComponents
declare module 'vue' {
  // eslint-disable-next-line @typescript-eslint/no-empty-object-type -- the way to tell the compiler
  interface GlobalComponents extends Global {}
}
