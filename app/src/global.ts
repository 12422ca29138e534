// What every screen can use by its tag alone.
import videoTutorials from '@/home/videoTutorials.vue'
import user from '@/members/user.vue'
import Amount from './components/Amount.vue'
import empty from './components/lists/empty.vue'
import onloading from './components/lists/onloading.vue'
import scrollList from './components/lists/scrollList.vue'
import addPicture from './components/pictures/addPicture.vue'

export const globalComponents = { Amount, scrollList, onloading, empty, user, addPicture, videoTutorials }

type Global = typeof globalComponents
declare module 'vue' {
  // eslint-disable-next-line @typescript-eslint/no-empty-object-type -- the way to tell the compiler
  interface GlobalComponents extends Global {}
}
